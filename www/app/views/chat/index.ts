export { openChat } from './open';
