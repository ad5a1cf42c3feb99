// Викторина: вопросы лежат в questions.json, лучшие результаты — в хранилище бота.

const questions = require('./questions.json');

// Номер вопроса и число верных ответов едут вместе с кнопкой: так бот не путает игроков.
const ask = (at, right) => {
  // Returns the text and options as an array, to be spread into `reply` or `edit`. The third
  // answer to the first question, with no score yet, carries the data `0 0 2`.
  const { text, answers } = questions[at];
  const buttons = answers.map((answer, choice) => [{ text: answer, data: `${at} ${right} ${choice}` }]);
  return [`Вопрос ${at + 1} из ${questions.length}\n${text}`, { buttons }];
};

bot.command(['start', 'quiz'], (ctx) => ctx.reply(...ask(0, 0)));

// Sorts the saved players by score, highest first, and shows ten. It reads every stored value as a
// player record, so other kinds of data in this storage would end up in the list.
bot.command('top', (ctx) => {
  const best = Object.values(bot.storage.all()).sort((a, b) => b.right - a.right);
  const lines = best.slice(0, 10).map(({ name, right }, place) => `${place + 1}. ${name}: ${right}`);
  return ctx.reply(lines.join('\n') || 'Пока никто не играл. Начните: /quiz');
});

bot.on('callback', async (ctx) => {
  // Undoes what `ask` packed: `2 1 0` means the third question, one right answer so far, and the
  // first choice.
  const [at, before, choice] = ctx.data.split(' ').map(Number);
  // In the questions file `right` is the index of the correct answer, whereas below it is the
  // player's score.
  const isRight = questions[at].right === choice;
  const right = before + (isRight ? 1 : 0);
  await ctx.answer(isRight ? 'Верно!' : `Нет: ${questions[at].answers[questions[at].right]}`);
  // While questions remain, the same message is edited to the next one, and nothing is stored.
  if (at + 1 < questions.length) return ctx.edit(...ask(at + 1, right));

  const key = `player ${ctx.from.id}`;
  // A worse round doesn't lower the record, and a first-time player starts from 0. The name is
  // refreshed either way.
  const best = Math.max(right, bot.storage.get(key)?.right ?? 0);
  bot.storage.set(key, { name: ctx.from.first_name, right: best });
  return ctx.edit(`Готово! Верных ответов: ${right} из ${questions.length}.\nЕщё раз: /quiz, лучшие: /top`);
});

bot.on('message', (ctx) => ctx.reply('Сыграем? /quiz'));
