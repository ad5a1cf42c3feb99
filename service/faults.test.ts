/*
 * Feeds the service malformed input at several levels and checks that it goes on answering. The
 * first test calls the route handlers and the frame receiver directly with systematically broken
 * copies of valid bodies; the others go through real connections, with oversized bodies, broken
 * HTTP and cut-off JSON in the database. A refusal counts as a good answer throughout, while any
 * other error counts as a failure.
 */
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { WebSocket } from 'ws';
import type { Message } from '#common/types';
import type { Link } from './base/realtime';
import { Refusal } from './base/refusal';
import type { Route } from './base/routes';
import { groupOf, newcomer, PASSWORD, printed, restart, service, useService } from './testing';

useService();

/**
 * Each value stands in for a different slip: a wrong type, a number out of range, a lone
 * surrogate, or a name that plain objects inherit. The last one throws a TypeError as soon as code
 * turns it into a string.
 */
const WRONG: unknown[] = [
  null,
  true,
  -1,
  1.5,
  1e300,
  7,
  '',
  ' ',
  'слово',
  '\0',
  '\ud800',
  [],
  [null],
  [[7]],
  ['constructor'],
  {},
  { length: 3 },
  { toString: 1 },
];

/** Valid requests. The test then breaks each of their fields. */
const RIGHT: Record<string, unknown>[] = [
  { type: 'group', title: 'Дача', is_public: true, username: 'free_name', description: 'Огурцы', members: [5], avatar: null },
  { type: 'text', text: 'Привет', reply_to: 7, quote: 'При', effect: 'fire', key: 'a', schedule_at: Date.now() + 1e6, topic_id: 3 },
  { type: 'contact', media: { user_id: 5, name: 'Аня', phone: '+7' } },
  { type: 'location', media: { lat: 1, lng: 2, title: 'Тут' } },
  { type: 'sticker', media: { builtin: 'noto', emoji: '👍' } },
  { type: 'album', media: { items: [{ type: 'image', url: '/uploads/a' }, { url: '/uploads/a' }] } },
  { folders: [{ id: 'a', name: 'Дом', emoji: '🏠', chats: [1], types: ['unread'] }] },
  {
    ids: [7],
    for_all: true,
    message_id: 7,
    chat_ids: [14],
    chat_id: 14,
    user_id: 5,
    emoji: '👍',
    muted: true,
    archived: true,
    pinned: true,
  },
  { name: 'Аня', gender: 'f', birth_date: '1990-01-01', device: 'Телефон', ticket: 'a', code: '1', login: 'anya' },
  { username: 'new_person', password: PASSWORD, email: 'a@example.org', kind: 'text' },
];

/** Valid fields of frames about calls. */
const FRAME = {
  chat_id: 14,
  user_id: 5,
  call_id: 'a',
  to: 5,
  mode: 'call',
  video: true,
  speaking: true,
  reason: 'lost',
  id: 'a',
  url: 'https://example.org/film.mp4',
  at: 5,
  playing: true,
  text: 'Привет',
  emoji: '👍',
  data: { sdp: 'a' },
};

/** All copies of a request in which one field, at any depth, has a wrong value. */
function* spoiled(body: unknown): Generator<unknown> {
  // Plain values have no fields, so the recursion ends here and yields nothing.
  if (!body || typeof body !== 'object') return;
  for (const [name, value] of Object.entries(body)) {
    // First the field itself is replaced, then the fields inside it. With the 18 wrong values, {
    // a: { b: 1 } } gives 36 copies: 18 with a wrong a and 18 with a wrong b.
    for (const inner of [...WRONG, ...spoiled(value)]) {
      // A fresh deep copy for each case, so exactly one field is wrong and the valid example stays
      // intact for the next.
      const copy = structuredClone(body) as Record<string, unknown>;
      copy[name] = inner;
      yield copy;
    }
  }
}

test('whatever kind the fields of a request or frame have, it is answered or refused, and never fails', async () => {
  const me = service.db.one`SELECT * FROM users WHERE username = 'anya'`;
  // A connection reduced to its session, with a send and a close that do nothing, since no answer
  // to a frame is looked at here.
  const link = { session: { id: '', user_id: 4 }, send: () => {}, close: () => {} } as unknown as Link;
  // Thrown on purpose after a handler has succeeded, so that its transaction doesn't complete and
  // the next case meets the same data. It is compared by identity to tell it from real errors.
  const undo = new Error('undone');
  const failed = new Set<string>();
  const tried = new Set<string>();
  const call = async (route: Route, body: unknown) => {
    const { method, path, run, wait } = route;
    const request = { headers: {} };
    // One set of arguments serves all handlers, whichever of them they use. The ip is random, so
    // that calls don't appear to come from one address.
    const all = {
      request,
      ip: String(Math.random()),
      site: service.url,
      response: { setHeader: () => {}, writeHead: () => ({ end: () => {} }) },
      query: new URLSearchParams(),
      session: link.session,
      me,
      body,
      id: 14,
      user_id: 5,
      name: 'anya',
      code: 'dacha2026',
    };
    try {
      // Routes with wait are asynchronous and can't run inside the synchronous transaction below,
      // so they go through the ordinary answering code and are awaited.
      if (wait)
        await service.routes.answer(
          route,
          () => all as never,
          async (work) => work(),
        );
      else
        service.db.transaction(() => {
          run?.(all as never, undefined as never);
          throw undo;
        });
    } catch (error) {
      // Because this is a set of texts, the same error of a route is listed once, however many
      // broken bodies cause it.
      if (error !== undo && !(error instanceof Refusal)) failed.add(`${method} ${path}: ${error}`);
    }
  };

  for (const right of RIGHT) {
    for (const route of service.routes.all) {
      // Streams and the paths below /rt/ are left out of this trial.
      if (route.stream || route.path.startsWith('/rt/')) continue;
      const read = new Set<string>();
      // Notes the name of each top-level field that the handler asks for. Set.add returns the set,
      // which is truthy, so the expression goes on to give the real value.
      const noted = new Proxy(right, { get: (_, name) => read.add(String(name)) && right[String(name)] });
      // This call with the valid body has to come first: it fills read, on which both loops below
      // depend.
      await call(route, noted);
      // Fields that the handler reads but the example lacks are tried once, too.
      for (const name of read) {
        // The key holds method, path and field, so a field missing from several examples is tried
        // with the wrong values only once for a route.
        if (name in right || tried.has(`${route.method} ${route.path} ${name}`)) continue;
        tried.add(`${route.method} ${route.path} ${name}`);
        for (const value of WRONG) await call(route, { ...right, [name]: value });
      }
      // Breaking a field that the handler didn't read would only repeat the same call, so just the
      // read ones are kept. This keeps the number of combinations down.
      const fields = Object.fromEntries(Object.entries(right).filter(([name]) => read.has(name)));
      for (const body of spoiled(fields)) await call(route, body);
    }
    // The chat_id is set over whatever the example has, so that the frames in which another field
    // is broken still name a chat.
    for (const d of spoiled({ ...right, chat_id: 14 })) service.realtime.receive(link, { t: 'typing', d });
  }
  // The keys are the frame types that have a listener, so a type added later is tried without a
  // change here.
  for (const t of service.realtime['ears'].keys()) for (const d of spoiled(FRAME)) service.realtime.receive(link, { t, d });
  expect([...failed]).toEqual([]);
  // Frames give no result to inspect as requests do, so their failures are looked for among the
  // printed lines.
  expect(printed.filter((line) => line.startsWith('Frame'))).toEqual([]);
});

test('a frame about typing passes on only what the service knows', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  // Neither an object nor the name of an inherited property may count as a kind. In the third
  // frame the kind is known, and only the additional field must vanish.
  boris.send('typing', { chat_id: id, kind: { toString: 1 } });
  boris.send('typing', { chat_id: id, kind: 'constructor' });
  boris.send('typing', { chat_id: id, kind: 'video', more: 'Что-то ещё' });
  expect(await anna.hear('typing')).toEqual({ chat_id: id, user_id: boris.me.id, name: boris.me.name, kind: 'video' });
});

test('nothing that arrives ends the service', async () => {
  const anna = await newcomer();
  // 40 chunks of 65,536 bytes make 2,621,440 in all. A streamed body has no length announced in
  // advance, so the service can only notice the size while reading. The second request sends
  // 2,097,152 bytes as a string, whose length is known from the start.
  const chunks = new ReadableStream({
    start(stream) {
      for (let at = 0; at < 40; at++) stream.enqueue(new Uint8Array(1 << 16));
      stream.close();
    },
  });
  const login = `${service.url}/api/auth/login`;
  const large = await fetch(login, { method: 'POST', body: chunks, duplex: 'half' } as RequestInit);
  expect([large.status, await large.json()]).toEqual([413, { error: 'Слишком большой запрос' }]);
  expect((await fetch(login, { method: 'POST', body: 'x'.repeat(2 << 20) })).status).toBe(413);

  const { port } = service;
  const head = `Host: a\r\nAuthorization: Bearer ${anna.token}\r\n`;
  // Among these are a body that ends long before its announced 1000 bytes, a chunk size that isn't
  // hexadecimal, and an upgrade without the key that the WebSocket handshake requires.
  const broken = [
    'nonsense\r\n\r\n',
    `GET // HTTP/1.1\r\n${head}\r\n`,
    `GET http://[ HTTP/1.1\r\n${head}\r\n`,
    `PUT /api/upload HTTP/1.1\r\n${head}Content-Length: 1000\r\n\r\nHalf of a`,
    `POST /api/chats HTTP/1.1\r\n${head}Transfer-Encoding: chunked\r\n\r\nzz\r\n`,
    `GET /ws HTTP/1.1\r\n${head}Upgrade: websocket\r\nConnection: Upgrade\r\n\r\n`,
  ];
  for (const text of broken) {
    // Without a listener, an error event on the socket would be thrown and end the test itself.
    const socket = connect(port, '127.0.0.1').on('error', () => {});
    await new Promise((done) => socket.write(text, done));
    // Resets the connection instead of closing it in order, so the service also meets a client
    // that vanishes.
    socket.resetAndDestroy();
  }
  const line = new WebSocket(`ws://127.0.0.1:${port}/ws?token=${anna.token}`);
  await new Promise((open) => line.once('open', open));
  // The last frame has 131,072 characters. The next line waits until the connection is closed, so
  // the test would hang if the service put up with all of these.
  for (const frame of ['{', 'null', '[]', '{"t":{"toString":1},"d":{}}', '{"t":"typing","d":[]}', 'x'.repeat(1 << 17)]) line.send(frame);
  await new Promise((closed) => line.once('close', closed));
  expect(await anna.get('/api/me')).toMatchObject({ id: anna.me.id });
});

test('a damaged value costs only itself: lists with its row in them are answered, and the service starts', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id } = await groupOf(anna, boris);
  const poll = { question: 'Едем?', options: ['Да', 'Нет'] };
  const { id: asked } = await anna.post<Message>(`/api/chats/${id}/messages`, { type: 'poll', media: poll });
  await boris.post(`/api/messages/${asked}/vote`, { option: 0 });
  const { db } = service;
  // Each of these updates leaves JSON that breaks off in the middle, written past the service's
  // own code, which would store it whole.
  db.run`UPDATE votes SET choices = '[0' WHERE message_id = ${asked}`;
  db.run`UPDATE members SET role_ids = '[1,' WHERE chat_id = ${id} AND user_id = ${boris.me.id}`;
  db.run`UPDATE users SET privacy = '{"last_' WHERE id = ${boris.me.id}`;
  db.run`UPDATE server_listings SET games = '["Шах', tags = '['`;
  db.run`UPDATE push_key SET jwk = '{"x":'`;
  // The damaged rows must survive a start as well as a request. Both people then listen anew, as
  // the restart ends their connections.
  await restart();
  await Promise.all([anna.listen(), boris.listen()]);
  const paths = ['/api/chats', `/api/chats/${id}`, `/api/chats/${id}/messages`, `/api/chats/${id}/roles`, '/api/server-catalog'];
  // Keeps the paths that didn't answer with 200, so a failure shows which list broke.
  const failed = await Promise.all(paths.map(async (path) => ((await anna.ask('GET', path)).status === 200 ? [] : path)));
  expect(failed.flat()).toEqual([]);
});
