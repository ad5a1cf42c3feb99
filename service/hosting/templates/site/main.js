// Мини-приложение: сайт из папки public/ открывается прямо в чате, а его кнопка считает нажатия.

bot.on('ready', async () => {
  await bot.setMenu('Открыть', bot.siteUrl);
  console.log('Сайт бота:', bot.siteUrl);
});

bot.command('start', (ctx) =>
  ctx.reply('Нажмите кнопку, и откроется мини-приложение.', { buttons: [[{ text: 'Открыть', style: 'primary', webApp: bot.siteUrl }]] }),
);

// Страница просит api/taps. Кто её открыл, проверил сам Vantiro: req.user нельзя подделать.
bot.http.get('/taps', () => ({ taps: bot.storage.get('taps') ?? 0 }));

bot.http.post('/taps', (req, res) => {
  if (!req.user) return res.json({ error: 'Откройте страницу в Vantiro' });
  return res.json({ taps: bot.storage.incr('taps'), name: req.user.first_name });
});
