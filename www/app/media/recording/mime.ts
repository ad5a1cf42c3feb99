/** The first of these types that the browser can record; empty when there is none. */
export const pickMime = (types: readonly string[]): string => types.find((type) => globalThis.MediaRecorder?.isTypeSupported(type)) ?? '';

/** A type without the codecs that it may name. */
export const plainType = (type: string): string => type.split(';')[0];

/** What the name of a recorded file ends in. */
export const endingOf = ({ type }: Blob): string => (type.includes('mp4') ? 'mp4' : 'webm');
