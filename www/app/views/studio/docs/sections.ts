/**
 * The examples of the reference. The service's tests run all that are scripts, unchanged. A line "// Файл …" begins a
 * new file of the project.
 */
export const SECTIONS: [title: string, sample: string][] = [
  [
    'Команды и сообщения',
    `// Команда /start
bot.command('start', (ctx) => ctx.reply(\`Привет, \${ctx.from.first_name}!\`));

// Несколько имён у одной команды, можно по-русски
bot.command(['help', 'помощь'], (ctx) => ctx.reply('Спросите о чём угодно'));

// /remind 10 вынести чай
bot.command('remind', (ctx) => {
  const [minutes] = ctx.args; // слова после команды: '10'
  const all = ctx.payload; // весь текст после неё: '10 вынести чай'
  return ctx.reply(\`Через \${minutes} мин. напомню: \${all}\`);
});

// Текст по образцу: что нашли скобки, лежит в ctx.match
bot.hears(/меня зовут (\\S+)/i, (ctx) => ctx.reply(\`Рад знакомству, \${ctx.match[1]}!\`));

// Всё, что не подошло выше: повторяем
bot.on('message', (ctx) => ctx.reply(ctx.text));
`,
  ],
  [
    'Кнопки и клавиатуры',
    `bot.command('drinks', (ctx) =>
  ctx.reply('Что вам налить?', {
    buttons: [
      [{ text: 'Чай', data: 'чай' }, { text: 'Кофе', data: 'кофе' }], // ряд из двух кнопок
      [{ text: 'Меню на сайте', url: 'https://cafe.example/menu' }], // кнопка-ссылка
    ],
  }),
);

// Кнопку нажали: её data приходит сюда, всегда текстом: data: 1 станет '1'
bot.on('callback', async (ctx) => {
  await ctx.answer('Записали!'); // всплывёт у того, кто нажал
  await ctx.edit(\`Ваш заказ: \${ctx.data}\`); // новый текст сообщения с кнопками
});

// Клавиатура под полем ввода: нажатие отправляет слова с кнопки
bot.command('keyboard', (ctx) => ctx.reply('Клавиатура внизу', { keyboard: [['Меню', 'Заказы'], ['Помощь']] }));
`,
  ],
  [
    'Модули проекта',
    `// Файл lib/price.js
// Отдаём функцию другим файлам
module.exports = (sum) => \`\${sum} ₽\`;

// Файл menu.json
{ "Чай": 90, "Кофе": 180 }

// Файл main.js
const price = require('./lib/price'); // путь считается от этого файла
const menu = require('./menu.json'); // JSON сразу становится объектом

bot.command('menu', (ctx) => {
  const lines = Object.entries(menu).map(([name, sum]) => \`\${name}: \${price(sum)}\`);
  return ctx.reply(lines.join('\\n'));
});

// Любой текстовый файл проекта
bot.command('about', (ctx) => ctx.reply(bot.file('README.md')));
`,
  ],
  [
    'Картинки и файлы из проекта',
    `// Картинка с подписью
bot.command('cat', (ctx) => ctx.replyPhoto('img/cat.png', 'Это наш кот'));

// Документ с подписью и песня
bot.command('price', (ctx) => bot.sendDocument(ctx.chat_id, 'files/price.txt', 'Цены на сегодня'));
bot.command('song', (ctx) => bot.sendAudio(ctx.chat_id, 'music/hello.mp3'));

// Вместо пути подойдёт https-ссылка
bot.command('photo', (ctx) => ctx.replyPhoto('https://cafe.example/hall.jpg', 'Наш зал'));

// В общем вызове методов файл проекта называет bot.asset
bot.command('logo', (ctx) => bot.api('sendPhoto', { chat_id: ctx.chat_id, photo: bot.asset('img/cat.png') }));
`,
  ],
  [
    'Хранилище и файлы данных',
    `bot.command('count', (ctx) => {
  const visits = bot.storage.incr('visits'); // прибавить 1 и узнать, сколько стало
  bot.storage.set(\`user \${ctx.from.id}\`, { name: ctx.from.first_name, visits });
  const user = bot.storage.get(\`user \${ctx.from.id}\`);
  return ctx.reply(\`\${user.name}, вы у нас \${user.visits}-й гость\`);
});

// Всё хранилище одним объектом
bot.command('all', (ctx) => ctx.reply(Object.keys(bot.storage.all()).join(', ')));

// Файлы данных лежат в папке data/: их видно в проекте
bot.command('note', (ctx) => {
  const notes = bot.fs.readJSON('data/notes.json', []); // пока файла нет — пустой список
  bot.fs.write('data/notes.json', [...notes, ctx.payload]);
  bot.fs.append('data/log.txt', \`\${ctx.from.id}: \${ctx.payload}\\n\`); // дописать строку
  return ctx.reply(\`Заметок: \${notes.length + 1}\`);
});
`,
  ],
  [
    'Переменные окружения',
    `// Ключи и пароли не пишут в код. Добавьте WEATHER_KEY на вкладке «Хостинг»
// или в терминале: env WEATHER_KEY=ваш-ключ
const key = process.env.WEATHER_KEY;

bot.command('weather', async (ctx) => {
  const answer = await fetch('https://weather.example/now?city=Москва', { headers: { Authorization: key } });
  if (!answer.ok) return ctx.reply('Погода не отвечает');
  const { degrees } = await answer.json();
  return ctx.reply(\`Сейчас \${degrees}°\`);
});
`,
  ],
  [
    'Сайт и HTTP API бота',
    `// Файлы из папки public/ открываются по адресу /b/логин_бота/
console.log('Сайт бота:', bot.siteUrl);

// GET /b/логин_бота/api/orders/7?full=1
bot.http.get('/orders/:id', (req, res) => {
  res.json({ id: req.params.id, full: req.query.full === '1' });
});

// POST /b/логин_бота/api/orders с JSON внутри. Что вернёт функция, то и станет ответом
bot.http.post('/orders', async (req) => {
  const { chat, drink } = req.body;
  await bot.send(chat, \`Новый заказ: \${drink}\`);
  return { ok: true };
});
`,
  ],
  [
    'Расписание',
    `// Каждые десять минут (время в миллисекундах)
bot.every(10 * 60 * 1000, () => console.log('Прошло десять минут'));

// Каждый день в 9:30 по Москве
bot.daily('09:30', () => bot.send('@nashe_kafe', 'Доброе утро! Мы открылись'));

// Обычный таймер
setTimeout(() => console.log('Прошла секунда'), 1000);

// Пауза посреди функции
bot.command('tea', async (ctx) => {
  await ctx.reply('Завариваю…');
  await sleep(300);
  await ctx.reply('Готово!');
});
`,
  ],
  [
    'Красивые кнопки: цвет, анимация, эмодзи',
    `// style: primary, success, danger, warning, secondary, dark, light
// effect: pulse, shine, glow, bounce, shake, rainbow
// color — свой цвет, color и color2 — переход между двумя
// Действие кнопки: data, url, copy, webApp или pay
// html: <b>, <i>, <s>, <a>, <code>, <tg-spoiler>. Или markdown: true
bot.command('sale', (ctx) =>
  ctx.reply('<b>Скидка</b> <s>100 ₽</s> 50 ₽. Промокод: <tg-spoiler>VANTIRO10</tg-spoiler>', {
    html: true,
    buttons: [
      [{ text: 'Беру', icon: '🔥', style: 'success', effect: 'pulse', data: 'buy' }],
      [{ text: 'Скопировать промокод', icon: '🎁', copy: 'VANTIRO10', color: '#7b2ff7', color2: '#f107a3' }],
      [{ text: 'Условия', style: 'light', url: 'https://cafe.example/sale' }],
    ],
  }),
);
`,
  ],
  [
    'Группы: приветствие и антиспам',
    `// Добавьте бота в группу администратором: его профиль → «В группу»
bot.on('added', (ctx) => console.log(\`Бот в группе «\${ctx.chat.title}»: \${ctx.status}\`));

bot.on('join', (ctx) =>
  ctx.reply(\`Добро пожаловать, \${ctx.user.first_name}!\`, { buttons: [[{ text: 'Правила', url: 'https://club.example/rules' }]] }),
);
bot.on('leave', (ctx) => console.log('Ушёл:', ctx.user.first_name));

// Спам удаляем, а тот, кто его прислал, час молчит
bot.hears(/казино|лёгкий заработок/i, async (ctx) => {
  if (await ctx.isAdmin()) return;
  await ctx.delete();
  await ctx.mute(60);
  // Строже: закрыть вход и удалить всё, что он написал
  // await ctx.ban({ deleteMessages: true });
});

// Ответьте командой /kick на сообщение того, кого пора выгнать
bot.command('kick', async (ctx) => {
  if (!(await ctx.isAdmin()) || !ctx.reply_to_message) return;
  await bot.kick(ctx.chat_id, ctx.reply_to_message.from.id);
});

// Заявки на вступление принимаем сразу
bot.on('join_request', (ctx) => ctx.approve());
`,
  ],
  [
    'Каналы: публикации с кнопками',
    `// Добавьте бота в канал: его профиль → «В канал». Там он станет администратором
bot.on('ready', async () => {
  const post = await bot.post('@nashe_kafe', '<b>Новый кофе</b> уже на кухне', {
    html: true,
    buttons: [[{ text: 'Заказать', style: 'primary', url: 'https://cafe.example' }]],
  });
  await bot.edit('@nashe_kafe', post.message_id, 'Новый кофе почти закончился');
  await bot.editButtons('@nashe_kafe', post.message_id, { buttons: [] }); // убрать кнопки
  await bot.deleteMessage('@nashe_kafe', post.message_id);

  // Название, фото из проекта и тема канала
  await bot.api('setChatTitle', { chat_id: '@nashe_kafe', title: 'Наше кафе' });
  await bot.api('setChatPhoto', { chat_id: '@nashe_kafe', photo: 'img/cat.png' });
  await bot.api('setChatTheme', { chat_id: '@nashe_kafe', theme: 'ocean' });
});

// Кнопка под каждой новой публикацией других администраторов
bot.on('post', (ctx) => ctx.buttons({ buttons: [[{ text: 'Обсудить', url: 'https://cafe.example/chat' }]] }));
`,
  ],
  [
    'Мини-приложение (сайт внутри Vantiro)',
    `// Файл public/index.html
<script src="/js/web-app.js"></script>
<button onclick="pay()">Пополнить</button>
<script>
  const app = Vantiro.WebApp;
  // Данные запуска говорят боту, кто открыл страницу
  const ask = (path) => fetch(path, { headers: { 'X-Init-Data': app.initData } }).then((answer) => answer.json());
  ask('api/balance').then(({ balance }) => console.log(balance));
  const pay = async () => app.openInvoice((await ask('api/invoice')).link);
  // Другим страницам сайта ссылки и формы передают эти данные сами, а код — так
  const openHistory = () => { location.href = 'history.html' + location.hash; };
</script>

// Файл main.js
// Кнопка меню рядом с полем ввода и кнопка под сообщением
bot.on('ready', () => bot.setMenu('Кошелёк', bot.siteUrl));
bot.command('start', (ctx) => ctx.reply('Ваш кошелёк', { buttons: [[{ text: 'Открыть', webApp: bot.siteUrl }]] }));

// Страница просит api/balance. req.user есть, только если данные запуска настоящие
bot.http.get('/balance', (req, res) => {
  if (!req.user) return res.json({ error: 'Откройте страницу в Vantiro' });
  return res.json({ balance: bot.storage.get(\`balance \${req.user.id}\`) ?? 0 });
});

// Ссылка на счёт: страница откроет его сама
bot.http.get('/invoice', async () => ({ link: await bot.invoiceLink({ title: 'Пополнение', amount: 100, payload: 'balance' }) }));

// Приложение, открытое с клавиатуры, может прислать данные: app.sendData('...')
bot.on('web_app_data', (ctx) => ctx.reply(\`Получено: \${ctx.data}\`));
`,
  ],
  [
    'Оплата',
    `// Принимать оплату бот может со второго уровня: за него голосуют в его профиле.
bot.command('buy', (ctx) =>
  bot.api('sendInvoice', {
    chat_id: ctx.chat_id,
    title: 'Кофе с собой',
    description: 'Большой капучино',
    amount: 180, // рубли
    payload: 'coffee-1', // вернётся вместе с оплатой
  }),
);

// Счёт со своей кнопкой
bot.command('gift', (ctx) =>
  bot.api('sendInvoice', {
    chat_id: ctx.chat_id,
    title: 'Подарочная карта',
    amount: 500,
    payload: 'gift',
    reply_markup: { inline_keyboard: [[{ text: 'Подарить', icon: '🎁', style: 'success', effect: 'shine', pay: true }]] },
  }),
);

bot.on('payment', (ctx) => {
  const { total_amount, invoice_payload } = ctx.successful_payment;
  return ctx.reply(\`Оплачено \${total_amount} ₽ за \${invoice_payload}. Спасибо!\`);
});
`,
  ],
  [
    'Любые методы Bot API',
    `// bot.api вызывает любой метод по имени
bot.command('poll', (ctx) =>
  bot.api('sendPoll', { chat_id: ctx.chat_id, question: 'Что пьём?', options: ['Чай', 'Кофе', 'Воду'] }),
);
bot.command('where', (ctx) => bot.api('sendLocation', { chat_id: ctx.chat_id, latitude: 55.7522, longitude: 37.6156 }));

bot.on('ready', async () => {
  // Список команд, который видят люди
  await bot.api('setMyCommands', {
    commands: [
      { command: 'poll', description: 'Опрос' },
      { command: 'where', description: 'Где мы' },
    ],
  });
  const me = await bot.api('getMe');
  console.log(\`Это @\${me.username}\`);
});
`,
  ],
  [
    'Терминал',
    `help                     все команды
ls                       файлы в папке
tree                     весь проект деревом
cat main.js              показать файл
cd lib                   перейти в папку
start                    запустить бота
stop                     остановить
restart                  запустить заново
status                   как дела у бота
logs                     последние строки журнала
env API_KEY=12345        переменная окружения
kv ls                    что лежит в хранилище бота
kv get visits            одно значение из него
api getMe                вызвать метод Bot API
js bot.storage.all()     выполнить код в работающем боте
template shop            проект из шаблона: echo, shop, quiz, site
`,
  ],
  [
    'Ограничения песочницы',
    `• Каждый бот — отдельный процесс. Ни сервер, ни другие боты ему не видны.
• Память и место на диске ограничены: сколько есть, показывает вкладка «Хостинг».
• В интернет ведёт только fetch: до 60 запросов в минуту, внутренние адреса закрыты.
• Пакеты не устанавливаются. Положите код библиотеки в проект и подключите его через require.
• Даты, числа и сортировка русские, время московское: toLocaleString, Intl, localeCompare.
• Есть btoa, atob и crypto.randomUUID. Нет import, URL, Buffer, TextEncoder и модулей Node.js.
• Записывать файлы скрипт может только в папку data/.
• Бот прервался или запущен заново, пока обрабатывал сообщение, — оно придёт ещё раз. Ответы и хранилище не повторятся,
  а запрос через fetch может. Что длится дольше 30 секунд, второй раз не начнётся.
• Сайт бота открывается в песочнице: аккаунт и данные мессенджера ему недоступны.
`,
  ],
];
