export { showAuth } from './screen';
