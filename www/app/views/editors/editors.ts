/** Crops pictures and trims videos. One module, so that everything loads together. */
export { cropImage } from './cropper';
export { editPhoto } from './photo';
export { editVideo } from './trimmer';
