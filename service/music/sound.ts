import { closeSync, openSync, readSync } from 'node:fs';
import { join } from 'node:path';
import type { Service } from '../base/service';
import { type UploadRow, uploadFolder } from '../uploads/files';

/** Some systems send audio files without a MIME type for sound. */
const NAME = /\.(?:aac|aiff?|amr|flac|m4a|mka|mp3|oga|ogg|opus|wav|weba|webm|wma)$/i;

/** First bytes of audio files: ID3 tags, WAV, Ogg, FLAC, AIFF, CAF, AMR, Matroska and WebM, WMA. */
const STARTS = ['ID3', 'RIFF', 'OggS', 'fLaC', 'FORM', 'caff', '#!AMR', '\x1aE\xdf\xa3', '0&\xb2u'];
/** MP3 and AAC files may also begin with a frame, or with zeros where tags could be. */
const FRAME = /^\0*\xff[\xe2-\xe5\xf0-\xf5\xf8-\xfd]/;

function startOf(path: string): string {
  const bytes = Buffer.alloc(4096);
  const file = openSync(path, 'r');
  const size = readSync(file, bytes);
  closeSync(file);
  return bytes.toString('latin1', 0, size);
}

/** Whether a file can be played, judged by its first bytes: a web page may have the name of a song. */
export function isSound(service: Service, { id, name, mime, virus }: UploadRow): boolean {
  if (virus || !(/^(?:audio|video)\//.test(mime) || NAME.test(name))) return false;
  const start = startOf(join(uploadFolder(service), id));
  return STARTS.some((sign) => start.startsWith(sign)) || start.startsWith('ftyp', 4) || FRAME.test(start);
}
