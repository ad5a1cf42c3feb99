import { renderSVG } from 'uqr';
import { type Html, trusted } from '#kit/html';

/** A text as a QR code. Cameras want it dark on white, whatever the theme. */
export const qrCode = (text: string): Html => trusted(renderSVG(text, { border: 2, blackColor: '#111', whiteColor: '#fff' }));
