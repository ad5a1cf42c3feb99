import './tab';

export { openPrivate } from './private';
