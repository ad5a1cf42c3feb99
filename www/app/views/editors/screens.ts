import { notYet } from '#core/notyet';

export interface CropOptions {
  shape?: 'circle' | 'rect';
  /** Width divided by height. */
  aspect?: number;
  /** Pixels. */
  outW?: number;
  title?: string;
}

export const cropImage = notYet<[file: Blob, options?: CropOptions], Promise<{ blob: Blob; w: number; h: number } | null>>('cropImage');

export const editPhoto = notYet<[photo: File], Promise<File | null>>('editPhoto');

export const editVideo = notYet<[video: File], Promise<File | null>>('editVideo');

/** Records a video anew with fewer pixels. Answers nothing where that can't be done or gains nothing. */
export const compressVideo = notYet<[video: Blob, onProgress: (fraction: number) => void], Promise<Blob | null>>('compressVideo');
