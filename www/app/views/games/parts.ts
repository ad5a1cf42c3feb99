export { gameHtml } from './cards';
export { diceHtml } from './dice';
export { openGame } from './frame';
export { pickGame } from './pick';
export { showScores } from './scores';
