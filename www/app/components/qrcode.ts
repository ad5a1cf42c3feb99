import { renderSVG } from 'uqr';
import { type Html, trusted } from '#kit/html';

/** A text as a QR code. Cameras want it dark on white, whatever the theme. A `covered` one can be read with a sign on its middle. */
export const qrCode = (text: string, covered = false): Html =>
  trusted(renderSVG(text, { border: 2, blackColor: '#111', whiteColor: '#fff', ecc: covered ? 'H' : 'L' }));
