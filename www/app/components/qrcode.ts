import { renderSVG } from 'uqr';
import { type Html, trusted } from '#kit/html';

/** A text as a QR code, always dark on white, which cameras need. With `covered` it stays readable under a logo. */
export const qrCode = (text: string, covered = false): Html =>
  trusted(renderSVG(text, { border: 2, blackColor: '#111', whiteColor: '#fff', ecc: covered ? 'H' : 'L' }));
