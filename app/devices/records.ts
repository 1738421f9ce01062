/**
 * A serial port of this machine. Fields are empty if the system does not know them. A port without `vendorId`
 * is built into the computer.
 */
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

/** Windows ignores the case of a port's name: "com3" is "COM3". */
export const isSamePort = (a: string, b: string) => a.toUpperCase() === b.toUpperCase();

/** Whether the system's error means that another program uses the port. */
export const isPortBusyError = (error: string) => /access|busy|denied|locked|cannot lock|занят/i.test(error);

export const isPortMissingError = (error: string) =>
  /no such file|cannot open|not exist|file not found/i.test(error);
