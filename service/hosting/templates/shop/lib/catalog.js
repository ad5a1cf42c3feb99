/**
 * Loads the goods once and gives the shop a lookup by id and the catalog's buttons.
 */
const goods = require('../goods.json');

/**
 * The comparison is strict and ids arrive as pieces of button text, so ids in the goods file must
 * be strings.
 */
const find = (id) => goods.find((item) => item.id === id);

// Ряд кнопок на каждый товар.
const buttons = () => goods.map(({ id, icon, title, price }) => [{ text: `${title} — ${price} ₽`, icon, data: `show ${id}` }]);

module.exports = { find, buttons };
