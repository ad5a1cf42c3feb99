import { notYet } from '#core/notyet';

/** Records a video anew with fewer pixels. Answers nothing where that can't be done or gains nothing. */
export const compressVideo = notYet<[video: Blob, onProgress: (fraction: number) => void], Promise<Blob | null>>('compressVideo');
