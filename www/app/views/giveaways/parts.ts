export { giveawayHtml, giveawayResultHtml } from './cards';
export { createGiveaway } from './create';
export { giveawayState, joinGiveaway, takingIn } from './taking';
