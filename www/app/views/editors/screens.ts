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
