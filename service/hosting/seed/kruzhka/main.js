// Кружка Тимура теряется в каждом походе. Бот помнит, где её видели в последний раз.

const places = require('./places.json');

const buttons = [[{ text: 'Её там нет!', icon: '🫖', data: 'lost' }]];
const where = () => `Кружка ${bot.storage.get('place') ?? places[0]}.`;

bot.on('message', (ctx) => ctx.reply(where(), { buttons }));

bot.on('callback', async (ctx) => {
  const others = places.filter((place) => !where().includes(place));
  bot.storage.set('place', others[Math.floor(Math.random() * others.length)]);
  await ctx.answer('Сейчас поищем');
  await ctx.edit(where(), { buttons });
});
