/** The first of these types that the browser can record, or "". */
export const pickMime = (types: readonly string[]): string => types.find((type) => globalThis.MediaRecorder?.isTypeSupported(type)) ?? '';

/** A type without its codecs. */
export const plainType = (type: string): string => type.split(';')[0];

/** The file extension of a recording. */
export const endingOf = ({ type }: Blob): string => (type.includes('mp4') ? 'mp4' : 'webm');
