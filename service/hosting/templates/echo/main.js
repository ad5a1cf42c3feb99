// Бот-эхо: отвечает тем же, что ему написали.

bot.command('start', (ctx) => ctx.reply(`Привет, ${ctx.from.first_name}! Напишите что-нибудь, и я повторю.`));

bot.command('help', (ctx) => ctx.reply('Я повторяю сообщения. Научите меня большему: код лежит в файле main.js.'));

// Сюда попадает всё, что не команда.
bot.on('message', (ctx) => ctx.reply(ctx.text || 'Я понимаю только текст.'));

bot.on('ready', () => console.log('Бот готов. Напишите ему в чат.'));
