// Магазин: каталог с кнопками, счёт и список заказов.
// Принимать оплату бот может со 2 уровня: за него голосуют в его профиле.

const { find, buttons } = require('./lib/catalog');

const HELLO = 'Здравствуйте! Вот что у нас есть:';

bot.command(['start', 'catalog', 'каталог'], (ctx) => ctx.reply(HELLO, { buttons: buttons() }));

// Button data is an action and an id, such as `show tea` or `buy tea`.
bot.on('callback', async (ctx) => {
  const [action, id] = ctx.data.split(' ');
  // `back` has no id, so nothing is found and the catalog is shown again. The same happens to an
  // old button whose item has left the goods file.
  const item = find(id);
  if (!item) return ctx.edit(HELLO, { buttons: buttons() });

  if (action === 'show') {
    return ctx.edit(`<b>${item.title}</b>\n${item.about}\n\nЦена: ${item.price} ₽`, {
      html: true,
      buttons: [[{ text: 'Купить', style: 'success', data: `buy ${id}` }], [{ text: 'Назад', data: 'back' }]],
    });
  }

  // Whatever action is not `show` comes here and is treated as a purchase. The id travels as the
  // payload and comes back with the payment.
  try {
    await bot.api('sendInvoice', {
      chat_id: ctx.chat_id,
      title: item.title,
      description: item.about,
      amount: item.price,
      payload: id,
    });
  } catch (error) {
    // A refused invoice is shown to the buyer as an alert, so the press doesn't end in silence.
    await ctx.answer(error.message, { show_alert: true });
  }
});

bot.on('payment', (ctx) => {
  const { total_amount: sum, invoice_payload: id } = ctx.successful_payment;
  // The counter is stored, so order numbers go on after a restart. The number ties the buyer's
  // receipt to the line in the file.
  const number = bot.storage.incr('orders');
  bot.fs.append('data/orders.csv', `${number};${new Date().toISOString()};${ctx.from.id};${id};${sum}\n`);
  return ctx.reply(`Спасибо! Заказ № ${number} оплачен. Скоро напишем, когда он будет готов.`);
});

bot.on('message', (ctx) => ctx.reply('Откройте каталог: /catalog'));
