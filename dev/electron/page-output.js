import { NativeImage } from './native-image.js';

/** @typedef {import('./tab.js').Tab} Tab */

/** A picture of the page, or of a region of it. @param {Tab} tab @param {Electron.Rectangle} [region] */
export async function capture(tab, region) {
  const clip = region && { ...region, scale: 1 };
  const { data } = await tab.send('Page.captureScreenshot', { format: 'png', clip });
  return new NativeImage(Buffer.from(data, 'base64'));
}

/**
 * What the code answers in the page, once that has settled.
 * @param {Tab} tab @param {string} expression @param {boolean} [userGesture] whether it runs as if the user had done it
 */
export async function evaluate(tab, expression, userGesture) {
  const how = { expression, userGesture, awaitPromise: true, returnByValue: true };
  const { result, exceptionDetails } = await tab.send('Runtime.evaluate', how);
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}

/** @param {Tab} tab @param {Electron.PrintToPDFOptions} options */
export async function printToPDF(tab, { printBackground, preferCSSPageSize, pageSize, margins = {} }) {
  if (typeof pageSize === 'string') throw new Error('The stand-in knows papers by their sizes only');
  const { data } = await tab.send('Page.printToPDF', {
    printBackground,
    preferCSSPageSize,
    paperWidth: pageSize?.width,
    paperHeight: pageSize?.height,
    marginTop: margins.top,
    marginBottom: margins.bottom,
    marginLeft: margins.left,
    marginRight: margins.right,
  });
  return Buffer.from(data, 'base64');
}
