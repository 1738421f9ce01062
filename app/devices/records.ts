/** A serial port of this machine; "" where the system says nothing. One without `vendorId` is built in. */
export interface PortEntry {
  path: string;
  manufacturer: string;
  friendlyName: string;
  pnpId: string;
  vendorId: string;
  productId: string;
  serialNumber: string;
}

export interface PortList {
  ok: true;
  ports: PortEntry[];
}

export interface DriverState {
  serial_driver_loaded: boolean;
  load_error: string | null;
}

export interface FailedAnswer {
  ok: false;
  error: string;
}

export const SETTINGS_NOT_SAVED =
  'Настройки не записались на диск и остались прежними. Проверьте, есть ли на нём место.';

/** Windows ignores the case of a port's name. */
export const isSamePort = (a: string, b: string) => a.toUpperCase() === b.toUpperCase();

/** The system's words for a port that somebody else holds. */
export const isPortBusyError = (error: string) => /access|busy|denied|locked|cannot lock|занят/i.test(error);

export const isPortMissingError = (error: string) =>
  /no such file|cannot open|not exist|file not found/i.test(error);
