/** What cuts pictures and videos, loaded in one piece. */
export { cropImage } from './cropper';
export { editPhoto } from './photo';
export { editVideo } from './trimmer';
