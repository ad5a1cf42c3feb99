export { Changes } from './changes';
export { editText, withText } from './typed';
