import { isDrawable } from '#common/pictures';

/** The type of a file that browsers can only download. */
export const ANY = 'application/octet-stream';

/**
 * What browsers draw or play, by the first bytes in hexadecimal digits. Where several types begin alike, the first one counts unless
 * the sender names another.
 */
const FORMATS: [begin: RegExp, types: string[]][] = [
  [/^ffd8ff/, ['image/jpeg']],
  [/^89504e470d0a1a0a/, ['image/png']],
  [/^47494638/, ['image/gif']],
  [/^52494646.{8}57454250/, ['image/webp']],
  [/^424d/, ['image/bmp']],
  // Pictures such as AVIF and HEIC begin in the same way. Nothing measures them.
  [/^.{8}66747970(?!617669|686569|686576|6d6966|6d7366)/, ['video/mp4', 'audio/mp4', 'video/quicktime']],
  [/^1a45dfa3/, ['video/webm', 'audio/webm']],
  [/^4f676753/, ['audio/ogg', 'video/ogg']],
  [/^52494646.{8}57415645/, ['audio/wav']],
  [/^664c6143/, ['audio/flac']],
  [/^(?:494433|ff[ef][23ab])/, ['audio/mpeg']],
  [/^fff[0189]/, ['audio/aac']],
];

/**
 * The type of a decrypted file. Nobody has checked it on its way, and the sender may call a page a picture: only the bytes count.
 * A picture that is too large to be drawn is an ordinary file.
 */
export function typeOf(bytes: Uint8Array, told = ''): string {
  const begin = Array.from(bytes.subarray(0, 12), (byte) => byte.toString(16).padStart(2, '0')).join('');
  const [, types] = FORMATS.find(([format]) => format.test(begin)) ?? [];
  if (!types || (types[0].startsWith('image/') && !isDrawable(bytes))) return ANY;
  const [plain] = told.toLowerCase().split(';');
  return types.includes(plain) ? plain : types[0];
}
