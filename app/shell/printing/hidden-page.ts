import type { Picture } from '../../printing/picture.ts';
import type { Command, DevTools, Params } from '../devtools.ts';
import { DRAW_SCRIPT } from './draw-script.ts';

const CSS_DPI = 96;

export interface HiddenPage {
  /** The picture is as wide as the paper roll and exactly as long as the document. */
  draw(html: string, paperWidth: number, dpi: number): Promise<{ title: string; picture: Picture }>;
  close(): void;
}

/**
 * Opens a page without a window, so it can't take the focus from the main window. The page has no bridge and
 * runs no scripts of its own. All its requests fail, even if it tries to open another page.
 */
export async function openHiddenPage(tools: DevTools, hidden = true): Promise<HiddenPage> {
  const { targetId } = await tools.send('Target.createTarget', {
    url: 'about:blank',
    ...(hidden && { hidden }),
  });
  const close = () => void tools.send('Target.closeTarget', { targetId }).catch(() => {});
  try {
    return { draw: await createDrawFunction(tools, targetId), close };
  } catch (error) {
    close();
    throw error;
  }
}

async function createDrawFunction(tools: DevTools, targetId: string): Promise<HiddenPage['draw']> {
  const { sessionId } = await tools.send('Target.attachToTarget', { targetId, flatten: true });
  // The browser never answers commands for a page that has crashed, so they are rejected here.
  let rejectDraw: ((error: Error) => void) | undefined;
  let isGone = false;
  const closedPageError = () => new Error('Страница печати закрылась');
  for (const event of ['Inspector.targetCrashed', 'Inspector.detached'] as const) {
    tools.on(event, sessionId, () => {
      isGone = true;
      rejectDraw?.(closedPageError());
    });
  }
  const callPage = <Name extends Command>(method: Name, params?: Params<Name>) =>
    tools.send(method, params, sessionId);

  tools.on('Fetch.requestPaused', sessionId, ({ requestId }) => {
    callPage('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {});
  });
  const [{ frameTree }] = await Promise.all([
    callPage('Page.getFrameTree'),
    callPage('Inspector.enable'),
    callPage('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    callPage('Emulation.setScriptExecutionDisabled', { value: true }),
    callPage('Emulation.setScrollbarsHidden', { hidden: true }),
  ]);
  let layoutWidth = 0;

  const draw: HiddenPage['draw'] = async (html, paperWidth, dpi) => {
    const dots = Math.round(((paperWidth / 25.4) * dpi) / 8) * 8;
    // Round down. Then a line that just fits on this page also fits in the picture, so
    // the picture does not get longer.
    const width = Math.floor((dots * CSS_DPI) / dpi);
    if (width !== layoutWidth) {
      await callPage('Emulation.setDeviceMetricsOverride', {
        width,
        height: 1,
        deviceScaleFactor: 1,
        mobile: false,
      });
      layoutWidth = width;
    }
    // Without a doctype, the page would be measured by the browser's old layout
    // rules, but drawn by the new ones.
    await callPage('Page.setDocumentContent', {
      frameId: frameTree.frame.id,
      html: `<!doctype html>${html}`,
    });
    const { result, exceptionDetails } = await callPage('Runtime.evaluate', {
      expression: `(${DRAW_SCRIPT})(${dots}, ${dpi / CSS_DPI})`,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) {
      throw new Error(`Документ не нарисован: ${exceptionDetails.exception?.description?.split('\n')[0]}`);
    }
    const rows = Buffer.from(result.value.rows, 'base64');
    return {
      title: String(result.value.title),
      picture: { width: dots, height: rows.length / (dots / 8), rows, dpi },
    };
  };

  return (...wanted) =>
    new Promise((resolve, reject) => {
      rejectDraw = reject;
      if (isGone) reject(closedPageError());
      else draw(...wanted).then(resolve, reject);
    });
}
