export interface CropOptions {
  shape?: 'circle' | 'rect';
  /** Width divided by height. */
  aspect?: number;
  /** Pixels. */
  outW?: number;
  title?: string;
}

export interface Cropped {
  blob: Blob;
  w: number;
  h: number;
}

export const cropImage = async (file: Blob, options?: CropOptions): Promise<Cropped | null> =>
  (await import('./cropper')).cropImage(file, options);

export const editPhoto = async (photo: File): Promise<File | null> => (await import('./photo')).editPhoto(photo);

export const editVideo = async (video: File): Promise<File | null> => (await import('./trimmer')).editVideo(video);
