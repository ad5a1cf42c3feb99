/*
 * Drives the staff's panel over HTTP as people of different roles and compares answers, frames
 * heard over the live connection and rows in the database. Most scenes start with newcomers, some
 * of whom get a role by command, and run as one long story in which later steps build on the
 * balances, numbers and decisions of earlier ones. Reordering steps inside a test therefore
 * changes the expected figures. Where time has to pass, a timer's row is moved into the past and
 * the timers are started again. Tests that move money end by checking the books.
 */
import { expect, test } from 'vitest';
import type {
  AbuseReport,
  ActionLogEntry,
  AdminGift,
  AdminUserCard,
  AdminUserRow,
  GiftOffice,
  PremiumPrices,
  StaffRole,
  StaffTeam,
  UserAddresses,
  VerificationRequest,
  WithdrawalRequest,
} from '#common/records/admin';
import type { PremiumInfo } from '#common/records/premium';
import type { Chat, GiftCatalogItem, Message, OwnedGift, WalletInfo } from '#common/types';
import { runCommand } from '../base/commands';
import { ask, expectSoundBooks, mailed, newcomer, PASSWORD, type Person, sampleOf, service, untie, useService } from '../testing';

useService();

/**
 * Gives the role by command and not through the panel, so an owner can be made without another
 * owner to appoint them. person.me was fetched before that and doesn't show the role.
 */
async function employed(role: StaffRole): Promise<Person> {
  const person = await newcomer();
  runCommand(service, `role ${person.me.username} ${role}`);
  return person;
}

/** Requests that others than administrators may send. All that aren't listed are for administrators only. */
const OPEN: Record<string, StaffRole[]> = {
  'GET /api/admin/reports': ['moderator'],
  'POST /api/admin/reports/:id': ['moderator'],
  'GET /api/admin/stats': ['moderator', 'support'],
  'GET /api/admin/support': ['moderator', 'support'],
  'GET /api/admin/support/:user_id': ['moderator', 'support'],
  'POST /api/admin/support/:user_id': ['moderator', 'support'],
};

/**
 * Uploads a sample picture under the person's own token and returns its address, which the
 * verification form takes as `photo`. It uses fetch directly because the body is raw bytes, not
 * JSON.
 */
async function selfie({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/jpeg' };
  const answer = await fetch(`${service.url}/api/upload?name=me.jpg`, { method: 'PUT', headers, body: sampleOf('image/jpeg') });
  return ((await answer.json()) as { url: string }).url;
}

test('nobody does what their role may not', async () => {
  const stranger = await newcomer();
  const staff = await Promise.all(
    (['owner', 'admin', 'moderator', 'support'] as const).map(async (role) => ({ role, who: await employed(role) })),
  );
  // The list comes from the running service, so a newly added route is covered without being named
  // here. Unless it is entered in OPEN, it is expected to be closed to moderators and support.
  const requests = service.routes.all.filter(({ path }) => path.startsWith('/api/admin/'));
  // An empty list would let the loop below pass without checking anything.
  expect(requests.length).toBeGreaterThan(4);
  for (const { method, path } of requests) {
    const line = `${method} ${path}`;
    const body = method === 'GET' ? undefined : {};
    // Each parameter becomes 999999, a number meant to belong to nothing: ":id/photo" turns into
    // "999999/photo". A role that is let in may still get 400 or 404, so the test looks for 403
    // alone.
    const ask = async (who: Person) => (await who.ask(method, path.replace(/:\w+/g, '999999'), body)).status;
    // The route stands on both sides of the comparison so that a failure tells which one it was.
    expect([line, await ask(stranger)]).toEqual([line, 403]);
    const may: string[] = [];
    for (const { role, who } of staff) if ((await ask(who)) !== 403) may.push(role);
    // The order counts: roles are tried as owner, admin, moderator, support, and the lists in OPEN
    // have to follow it. For the reports this gives owner, admin, moderator.
    expect([line, may]).toEqual([line, ['owner', 'admin', ...(OPEN[line] ?? [])]]);
  }
});

test('owners name administrators, administrators the others, and nobody their equals', async () => {
  // Those who have to hear something are connected before anything happens, as the test later
  // waits for their frames.
  const [owner, admin, anna] = [await (await employed('owner')).listen(), await employed('admin'), await (await newcomer()).listen()];
  const give = async (by: Person, to: Person, role: string | null) =>
    (await by.ask('POST', '/api/admin/staff', { user_id: to.me.id, role })).status;
  // The roles offered are those this person may give, so an administrator sees neither "admin" nor
  // "owner".
  expect((await admin.get<StaffTeam>('/api/admin/staff')).roles).toEqual({ moderator: 'Модератор', support: 'Поддержка' });
  expect(await give(admin, anna, 'admin')).toBe(403);
  // An unknown role is bad input and gives 400, while a known role out of reach gives 403.
  expect(await give(admin, anna, 'boss')).toBe(400);
  expect(await give(admin, owner, null)).toBe(403);
  expect(await give(owner, owner, 'support')).toBe(403);

  await admin.post('/api/admin/staff', { username: `@${anna.me.username}`, role: 'moderator' });
  // Waiting for this frame shows that the person's client is told to fetch its record again, which
  // the next request then does by hand.
  await anna.hear('me:refresh');
  await owner.hear('admin', ({ kind }: { kind: string }) => kind === 'team');
  expect(await anna.get('/api/me')).toMatchObject({ staff_role: 'moderator' });
  expect(await give(owner, anna, 'admin')).toBe(200);
  expect(await anna.get('/api/me')).toMatchObject({ staff_role: 'admin', is_admin: true });
  // The same administrator could appoint her a moment ago. Now that she is an administrator too,
  // they are equals, and taking her role is refused.
  expect(await give(admin, anna, null)).toBe(403);
  expect(await give(owner, anna, null)).toBe(200);
  // The field has to be absent, not false: the record gets is_admin only for those who have it.
  expect(await anna.get('/api/me')).not.toHaveProperty('is_admin');
  expect((await anna.ask('GET', '/api/admin/staff')).status).toBe(403);
  // The log begins with the newest entry, so the first one is the removal of the role.
  const [last] = await owner.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'role', details: 'Без роли', admin: { id: owner.me.id }, target: { id: anna.me.id } });
});

test('a banned person is out on every device, and no way leads in until the ban is lifted', async () => {
  const [admin, anna] = [await employed('admin'), await (await newcomer()).listen()];
  const { id, username } = anna.me;
  const login = { username, password: PASSWORD };
  // A second login stands for another device, to show that a ban ends more than the session it was
  // noticed in.
  const [phone] = [(await ask<{ token: string }>('POST', '/api/auth/login', login)).body.token];
  // The reset is started before the ban, so there is a valid ticket to try afterwards.
  const { body: reset } = await ask<{ ticket: string }>('POST', '/api/auth/reset', { login: username });
  const { id: chat } = await anna.chatWith(admin);
  // Due in a minute, so it is still waiting when the ban comes.
  await anna.say(chat, 'Купите слона', { schedule_at: Date.now() + 60_000 });

  // Sent twice, as after a lost answer.
  for (const _ of 'ab') await admin.post(`/api/admin/users/${id}/ban`, { banned: true, reason: 'Спам', reset_balance: true, key: 'a' });
  expect(service.realtime.online(id)).toBe(false);
  expect(await anna.hear('error')).toBe('unauthorized');
  // Both devices lose access: the ordinary request gives 401, while logging in and logging out
  // give 403 with the reason.
  for (const token of [anna.token, phone]) expect((await ask('GET', '/api/me', undefined, token)).status).toBe(401);
  const refused = { status: 403, body: { error: 'Аккаунт заблокирован: Спам' } };
  expect(await ask('POST', '/api/auth/login', login)).toMatchObject(refused);
  expect(await ask('POST', '/api/auth/logout', {}, phone), 'a device learns why it is signed out').toMatchObject(refused);
  const code = mailed(`${username}@example.org`);
  // Ticket and code are both genuine, so the ban alone is left as the cause of the refusal.
  expect(await ask('POST', '/api/auth/reset/confirm', { ...reset, code, password: 'Осенний ветер 9' })).toMatchObject(refused);
  // No second code is sent to a banned account.
  service.db.run`UPDATE users SET twofa = TRUE WHERE id = ${id}`;
  expect(await ask('POST', '/api/auth/login', login)).toMatchObject(refused);
  service.db.run`UPDATE users SET twofa = FALSE WHERE id = ${id}`;
  // Puts the message's time into the past and starts the timers, instead of waiting a minute for
  // it.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'scheduled message'`;
  service.timers.begin();
  // The row has to disappear first. Otherwise the missing text below could just mean that the
  // message hadn't been due yet.
  await expect.poll(() => service.db.number`SELECT count(*) FROM timers WHERE name = 'scheduled message'`).toBe(0);
  expect(JSON.stringify(await admin.get(`/api/chats/${chat}/messages`))).not.toContain('слона');
  expect(await admin.get<AdminUserCard>(`/api/admin/users/${id}`)).toMatchObject({
    banned: true,
    ban_reason: 'Спам',
    balance: 0,
    sessions: 0,
  });
  expect((await admin.get<AdminUserRow[]>('/api/admin/users?filter=banned')).map((one) => one.id)).toEqual([id]);

  await admin.post(`/api/admin/users/${id}/ban`, { banned: false });
  // The token of the second device is good for a logout again, which the ban had refused with 403.
  expect((await ask('POST', '/api/auth/logout', {}, phone)).status).toBe(200);
  // Resetting the password was refused as well, so the old one still works.
  expect((await ask('POST', '/api/auth/login', login)).status).toBe(200);
  // Newest first, so this reads backwards: the ban, the balance taken with it, the ban lifted.
  expect((await admin.get<ActionLogEntry[]>('/api/admin/logs')).slice(0, 3).map(({ action }) => action)).toEqual([
    'unban',
    'balance_sub',
    'ban',
  ]);
});

// One administrator is the person concerned and another is their equal. Both must be refused what
// the owner may do afterwards.
test('nobody decides what concerns themselves, their equals or those above them', async () => {
  const [owner, admin, other, moderator, helper] = await Promise.all(
    (['owner', 'admin', 'admin', 'moderator', 'support'] as const).map(employed),
  );
  const anna = await newcomer();
  const photo = await selfie(admin);
  await admin.get('/api/verify');
  await admin.post('/api/verify', { first_name: 'Анна', last_name: 'Лунина', birth_date: '1990-01-01', photo });
  const badge = service.db.number`SELECT id FROM verifications WHERE user_id = ${admin.me.id}`;
  untie(admin);
  const { id: payout } = await admin.post<{ id: number }>('/api/wallet/withdraw', { amount: 300, method: 'phone', card: '79215551804' });
  const { key } = (await anna.get<GiftCatalogItem[]>('/api/gifts/catalog'))[0];
  const { id, username } = admin.me;
  const channel = await admin.post<Chat>('/api/chats', { type: 'channel', title: 'Моё', is_public: true, username: 'my_very_own' });
  // An entry without a body is sent as GET, the rest as POST. The first three are used again at
  // the end through slice(0, 3), so their order matters.
  const deeds: [path: string, body?: object][] = [
    [`users/${id}/balance`, { amount: 500 }],
    [`users/${id}/premium`, { days: 30 }],
    [`users/${id}/verify`, { verified: true }],
    [`chats/${channel.id}/verify`, { verified: true }],
    [`users/${id}/purge`, {}],
    [`users/${id}/ban`, { banned: true }],
    [`users/${id}/ip`],
    [`withdrawals/${payout}`, { action: 'paid' }],
    [`verifications/${badge}`, { action: 'approve' }],
    ['gifts/grant', { username, gift: key, count: 1, message: '' }],
    ['ipbans', { user_id: id, reason: '' }],
  ];
  // Eleven deeds by two people make 22 requests, and each has to end with 403. The path is
  // compared as well, to name the one that slipped through.
  for (const by of [admin, other])
    for (const [path, body] of deeds)
      expect([path, (await by.ask(body ? 'POST' : 'GET', `/api/admin/${path}`, body)).status]).toEqual([path, 403]);
  // 1000 at the start less the 300 held for the withdrawal. A balance deed that went through would
  // show here as 1200.
  expect(await admin.get('/api/wallet')).toMatchObject({ balance: 700, pending_withdraw: 300 });
  expect(await admin.get('/api/me')).not.toMatchObject({ verified: true });
  // Somebody else has to decide about it, and only they are told.
  const waiting = async (who: Person) => (await who.get<WithdrawalRequest[]>('/api/admin/withdrawals')).some((one) => one.id === payout);
  expect([await waiting(admin), await waiting(other), await waiting(owner)]).toEqual([false, false, true]);
  const open = async (who: Person) => (await who.get<{ withdrawals: number }>('/api/admin/stats')).withdrawals;
  // Compares two counts instead of expecting a fixed one, since other requests may be waiting too.
  // The difference of 1 is the administrator's own withdrawal, which their equal isn't told about.
  expect((await open(owner)) - (await open(other))).toBe(1);

  // The staff doesn't see who has reported them or their equals.
  for (const who of [moderator, helper]) await anna.post('/api/reports', { kind: 'user', id: who.me.id, reason: 'fraud' });
  const reports = (who: Person) => who.get<AbuseReport[]>('/api/admin/reports');
  const about = (await reports(admin)).filter(({ target }) => [moderator.me.id, helper.me.id].includes(target!.id));
  // An administrator sees both reports. The moderator's whole list is searched as text, so the
  // reporter's name would be found in whichever field it turned up.
  expect([about.length, JSON.stringify(await reports(moderator)).includes(`${anna.me.username}`)]).toEqual([2, false]);
  // The answer is 404 and not 403: the report is sought together with the condition on who may
  // judge it, so to the moderator it looks as if it didn't exist.
  for (const { id: report } of about)
    expect((await moderator.ask('POST', `/api/admin/reports/${report}`, { action: 'reject' })).status).toBe(404);
  expect((await admin.ask('POST', `/api/admin/reports/${about[0].id}`, { action: 'resolve', ban: true })).status).toBe(200);
  // Others decide about one's own reports.
  await admin.post('/api/reports', { kind: 'user', id: anna.me.id, reason: 'spam' });
  const ofAdmin = (await reports(owner)).find(({ reporter }) => reporter?.id === id)!;
  const judge = (who: Person) => who.ask('POST', `/api/admin/reports/${ofAdmin.id}`, { action: 'reject' });
  const isListed = async () => (await reports(admin)).some((report) => report.id === ofAdmin.id);
  // The elements are awaited from left to right. The owner comes last, because their decision
  // closes the report, and the administrator has to be tried while it is still open.
  expect([await isListed(), (await judge(admin)).status, (await judge(owner)).status]).toEqual([false, 404, 200]);

  // The very requests refused above now succeed, which proves that the 403 was about the person
  // and not about the input.
  for (const [path, body] of deeds.slice(0, 3))
    expect([path, (await owner.ask('POST', `/api/admin/${path}`, body)).status]).toEqual([path, 200]);
  expect((await owner.ask('POST', `/api/admin/users/${id}/ban`, { banned: true })).status).toBe(200);
  expectSoundBooks(service.db);
});

test('a ban that empties the balance takes what waits to be paid out, too', async () => {
  const [admin, anna] = [await employed('admin'), await newcomer()];
  untie(anna);
  // 300 of the 1000 are now held, outside the balance. A reset that looked at the balance alone
  // would miss them.
  const { id } = await anna.post<{ id: number }>('/api/wallet/withdraw', { amount: 300, method: 'phone', card: '79215551804' });
  await admin.post(`/api/admin/users/${anna.me.id}/ban`, { banned: true, reset_balance: true });
  // The ban has already rejected the request, so paying it is too late. The balance of 0 below
  // shows that the 300 didn't come back to the account either.
  const refused = await admin.ask('POST', `/api/admin/withdrawals/${id}`, { action: 'paid' });
  expect(refused).toMatchObject({ status: 400, body: { error: 'По этой заявке уже есть решение: отклонена' } });
  expect(await admin.get<AdminUserCard>(`/api/admin/users/${anna.me.id}`)).toMatchObject({ balance: 0 });
  expectSoundBooks(service.db);
});

test('an account is found by any of its names; rubles, days and the badge are given once and taken again', async () => {
  const [admin, anna] = [await employed('admin'), await (await newcomer()).listen()];
  const { id } = anna.me;
  const username = `${anna.me.username}`;
  // The name with an @, the number, and the name in capitals have to lead to the same account.
  for (const words of [`@${username}`, String(id), username.toUpperCase()])
    expect(await admin.get(`/api/admin/users?q=${encodeURIComponent(words)}`)).toContainEqual(
      expect.objectContaining({ id, balance: 1000 }),
    );
  // %25 is an encoded percent sign, a wildcard for LIKE. Taken as such it would list everybody;
  // taken as a plain character it matches nobody.
  expect(await admin.get('/api/admin/users?q=%25')).toEqual([]);
  // Another account has this number in its name. The one with the id comes first.
  service.db.change('users', service.db.get('users', (await newcomer()).me.id)!, { name: `Ракета ${id} ${username}` });
  // Both words also occur in the other account's name, so this checks the order of the results and
  // not just that something is found.
  for (const words of [id, `@${username}`])
    expect((await admin.get<AdminUserRow[]>(`/api/admin/users?q=${words}`)).map((one) => one.id)[0]).toBe(id);

  const change = (what: string, body: object) => admin.ask('POST', `/api/admin/users/${id}/${what}`, body);
  const card = () => admin.get<AdminUserCard>(`/api/admin/users/${id}`);
  // Sent twice with the same key, the sum counts once: 1000 + 300.5, and after the next step
  // 1300.5 − 150 = 1150.5.
  for (const _ of 'ab') await change('balance', { amount: 300.5, comment: 'За находку', key: 'b' });
  expect(await anna.hear('notify')).toMatchObject({ kind: 'topup', amount: 300.5 });
  await change('balance', { amount: -150 });
  // The history is newest first. An array has to match in length too, so a top-up booked twice
  // would give four entries and fail here; the empty object accepts whatever the oldest entry is.
  expect(await card()).toMatchObject({
    balance: 1150.5,
    history: [{ kind: 'admin', incoming: false, amount: 150 }, { comment: 'За находку' }, {}],
  });
  // One hundredth more than the account holds gives 402. The amounts below aren't usable at all,
  // be it zero, a string, null or far too much, and give 400.
  expect((await change('balance', { amount: -1150.51 })).status).toBe(402);
  for (const amount of [0, '5', null, 1e12]) expect((await change('balance', { amount })).status).toBe(400);

  for (const _ of 'ab') await change('premium', { days: 10, key: 'p' });
  const days = ((await card()).premium_until - Date.now()) / 86_400_000;
  // Two requests with one key give 10 days and not 20. Rounding absorbs the moment between the
  // grant and this line.
  expect(Math.round(days)).toBe(10);
  expect(await admin.get('/api/admin/users?filter=premium')).toContainEqual(expect.objectContaining({ id, premium: true }));
  // Zero days ends premium at once. The staff's card then says 0, while the person's own record
  // says null.
  await change('premium', { days: 0 });
  expect(await card()).toMatchObject({ premium_until: 0 });
  expect(await anna.get('/api/me')).toMatchObject({ premium_until: null });

  await change('verify', { verified: true });
  expect(await anna.get('/api/verify')).toMatchObject({ status: 'approved' });
  // Taking the badge leaves the status "none" and not "rejected", although it had been approved.
  await change('verify', { verified: false });
  expect(await anna.get('/api/verify')).toMatchObject({ status: 'none' });
  expectSoundBooks(service.db);
});

test('what people ask for reaches the staff, is decided once, and stays to be read', async () => {
  const [admin, moderator, anna] = [
    await (await employed('admin')).listen(),
    await (await employed('moderator')).listen(),
    await (await newcomer()).listen(),
  ];
  untie(anna);
  // 300 and 250 are held, which leaves 1000 − 550 = 450, the balance shown to the staff below.
  const [first, second] = [
    await anna.post<{ id: number }>('/api/wallet/withdraw', { amount: 300, method: 'card', card: '2200700155324410', holder: 'ANNA' }),
    await anna.post<{ id: number }>('/api/wallet/withdraw', { amount: 250, method: 'phone', card: '79215551804' }),
  ];
  const news = await admin.hear('admin', ({ kind }: { kind: string }) => kind === 'withdraw');
  expect(news).toMatchObject({ counts: { reports: expect.any(Number) } });
  const list = (status: string) => admin.get<WithdrawalRequest[]>(`/api/admin/withdrawals?status=${status}`);
  // Waiting requests are listed oldest first, so the two new ones stand at the end, whatever else
  // was waiting before them.
  expect((await list('pending')).slice(-2)).toMatchObject([
    { id: first.id, card: '2200 7001 5532 4410', holder: 'ANNA', amount: 300, user: { id: anna.me.id, balance: 450 } },
    { id: second.id, card: '+7 921 555-18-04' },
  ]);
  const decide = (what: string, id: number, body: object) => admin.ask('POST', `/api/admin/${what}/${id}`, body);
  expect((await decide('withdrawals', first.id, { action: 'paid' })).status).toBe(200);
  // The request was paid a line earlier, so a second decision is refused and the money isn't given
  // back.
  expect((await decide('withdrawals', first.id, { action: 'reject', comment: '' })).status).toBe(400);
  await decide('withdrawals', second.id, { action: 'reject', comment: '' });
  expect(await anna.hear('notify')).toMatchObject({ kind: 'withdraw', status: 'paid' });
  // The paid 300 are gone for good, and the rejected 250 return: 450 + 250 = 700, with nothing
  // held any more.
  expect(await anna.get('/api/wallet')).toMatchObject({ balance: 700, pending_withdraw: 0 });
  expect((await list('paid'))[0]).toMatchObject({ id: first.id, processed_at: expect.any(Number) });

  let photo = '';
  const { code } = await anna.get<{ code: string }>('/api/verify');
  const badges = (status: string) => admin.get<VerificationRequest[]>(`/api/admin/verifications?status=${status}`);
  // The rejection has to come first, since it leaves the way open for another request. Each round
  // uploads a new photo.
  for (const action of ['reject', 'approve']) {
    photo = await selfie(anna);
    await anna.post('/api/verify', { first_name: 'Анна', last_name: 'Лунина', birth_date: '1990-01-01', photo });
    const { id } = (await badges('pending')).at(-1) as VerificationRequest;
    // The reason goes along with the approval too; the route ignores it there.
    expect((await decide('verifications', id, { action, reason: 'Код не виден' })).status).toBe(200);
  }
  expect((await badges('pending')).some(({ user }) => user?.id === anna.me.id)).toBe(false);
  // Exactly one request may be listed, and it carries the code the person was given before the
  // first attempt.
  expect(await badges('rejected')).toMatchObject([{ code, reason: 'Код не виден', user: { id: anna.me.id } }]);
  expect(await badges('approved')).toMatchObject([{ birth_date: '1990-01-01' }]);
  // Only those who decide can see the photo.
  const look = async ({ token }: Person) => {
    const address = `${service.url}/api/admin/verifications/${(await badges('approved'))[0].id}/photo`;
    return (await fetch(address, { headers: { Authorization: `Bearer ${token}` } })).status;
  };
  expect([await look(admin), await look(moderator)]).toEqual([200, 403]);
  // `photo` is the address that was uploaded last and `kept` the one stored with the request. They
  // are compared separately, in case the file has been moved.
  const [{ photo: kept }] = await badges('approved');
  const status = async (url: string) => (await fetch(service.url + url)).status;
  // Both addresses are asked without a token and have to end at 404. The poll allows ten seconds,
  // as they needn't be closed by the time the decision is answered.
  await expect.poll(() => Promise.all([photo, kept].map(status)), { timeout: 10_000 }).toEqual([404, 404]);
  expect(await anna.get('/api/me')).toMatchObject({ verified: true });
  // Withdrawals and verifications aren't a moderator's business, so in this whole test they must
  // not hear about any.
  expect(moderator.frames.some(({ t }) => t === 'admin')).toBe(false);
  expectSoundBooks(service.db);
});

test('a moderator judges reports: what is ticked happens, to members of the staff only what their role allows', async () => {
  const [moderator, admin] = [await (await employed('moderator')).listen(), await employed('admin')];
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const members = [boris.me.id, admin.me.id];
  const { id: chat } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Двор', is_public: false, members });
  // Says something, has it reported, and waits for the moderator's frame before reading the list.
  // toEqual is strict on purpose: a moderator may learn the count of reports and no other count.
  // The newest open report is the last in the list.
  const report = async (who: Person, text: string) => {
    const { id } = await who.say(chat, text);
    await anna.post('/api/reports', { kind: 'message', id, reason: 'spam', comment: 'Опять' });
    expect(await moderator.hear('admin')).toEqual({ kind: 'report', counts: { reports: expect.any(Number) } });
    return (await moderator.get<AbuseReport[]>('/api/admin/reports?status=open')).at(-1) as AbuseReport;
  };
  const decide = (id: number, body: object) =>
    moderator.ask<{ done: string[] }>('POST', `/api/admin/reports/${id}`, { action: 'resolve', ...body });

  const bad = await report(boris, 'Купите слона');
  // A second report on the same message, whose number is expected to be bad.id + 1 further down.
  // `bad` was read before it, hence reports_on_target is 1 there.
  await admin.post('/api/reports', { kind: 'message', id: (await anna.chat(chat)).last_message?.id, reason: 'fraud' });
  expect(bad).toMatchObject({ reason_text: 'Спам', chat_id: chat, target: { id: boris.me.id, banned: false }, reports_on_target: 1 });
  expect(bad).toMatchObject({ snapshot: { text: 'Купите слона', chat: 'Двор' }, reporter: { id: anna.me.id } });
  // The group had silenced him for longer, and that stays.
  await anna.post(`/api/chats/${chat}/mute/${boris.me.id}`, { minutes: 10_000 });
  // ban: false is sent as an unticked box would be, and no ban shows up in `done`.
  const { body } = await decide(bad.id, { delete: true, warn: true, mute_minutes: 1440, ban: false });
  // He had been silenced for 10 000 minutes, and the 1440 from the report must not shorten that.
  // Asking for more than 9000 leaves room for the time the test takes.
  expect((await boris.chat(chat)).silenced_until).toBeGreaterThan(Date.now() + 9000 * 60_000);
  expect(body.done).toEqual(['удалено', 'предупреждение', 'запрет писать']);
  expect((await decide(bad.id, { ban: true })).status).toBe(409);
  // A second report about the same message has nothing left to do.
  expect((await decide(bad.id + 1, { delete: true, warn: true })).body.done).toEqual([]);
  // The notice names the reason, and the next check finds the same warning as a message in his
  // chats. These are the two ways in which a person is warned.
  expect(await boris.hear('notify', ({ kind }: { kind: string }) => kind === 'warning')).toMatchObject({
    text: expect.stringContaining('Спам'),
  });
  expect((await boris.get<Chat[]>('/api/chats')).some(({ last_message }) => last_message?.text?.includes('предупреждение'))).toBe(true);
  expect((await boris.ask('POST', `/api/chats/${chat}/messages`, { type: 'text', text: 'Слон' })).status).toBe(403);
  expect(JSON.stringify(await anna.get(`/api/chats/${chat}/messages`))).not.toContain('слона');

  // The reason "other" is turned into an empty string before the ban, so that no meaningless word
  // reaches the person.
  await anna.post('/api/reports', { kind: 'user', id: boris.me.id, reason: 'other' });
  const [last] = (await moderator.get<AbuseReport[]>('/api/admin/reports')).slice(-1);
  expect((await decide(last.id, { warn: false, mute_minutes: 0, ban: true })).body.done).toEqual(['блокировка']);
  expect((await boris.ask('GET', '/api/me')).status).toBe(401);
  // The message ends without a colon and a reason, unlike the ban for spam in the test above.
  const out = await ask('POST', '/api/auth/login', { username: boris.me.username, password: PASSWORD });
  expect(out.body.error, 'no reason that tells nothing').toBe('Аккаунт заблокирован');
  // Decided reports are listed newest first: the ban, the second report on which nothing was left
  // to do, and the first one.
  expect(await moderator.get('/api/admin/reports?status=resolved')).toMatchObject([
    { action: 'блокировка' },
    { action: 'без действий' },
    { id: bad.id },
  ]);
});

test('what administrators set counts at once; an emptied field that would give everything away is refused whole', async () => {
  const [admin, anna] = [await employed('admin'), await newcomer()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Хор', is_public: false, members: [] });
  const set = (form: string, fields: object) => admin.ask('POST', `/api/admin/${form}`, fields);
  const offer = async () => (await anna.get<{ buy: object }>(`/api/boosts/chat/${id}`)).buy;

  // Zero days is a valid choice here, while a price or a maximum of zero is refused below.
  expect((await set('boost-price', { price: 2.5, days: 0, max: 3 })).status).toBe(200);
  expect(await offer()).toMatchObject({ price: 2.5, days: 0 });
  for (const wrong of [{ price: 0, days: 30, max: 3 }, { price: 9, days: 30, max: 0 }, { price: 9, days: 1.5, max: 3 }, { price: '9' }])
    expect((await set('boost-price', wrong)).status).toBe(400);
  // The refused forms held valid parts as well, such as days: 30. None of them may be stored when
  // another field is wrong.
  expect(await offer()).toMatchObject({ price: 2.5, days: 0 });
  expect((await anna.ask('POST', `/api/boosts/chat/${id}/buy`, { count: 4 })).status).toBe(400);
  // Three at 2.5 cost 7.5, so 1000 becomes 992.5. Four were over the maximum of 3.
  await anna.post(`/api/boosts/chat/${id}/buy`, { count: 3 });
  expect(await anna.get('/api/wallet')).toMatchObject({ balance: 992.5 });

  // Kept as the state before the changes. It serves below as the old form somebody still has open,
  // and in the end to put the values back.
  const settings = await admin.get<object>('/api/admin/settings');
  await set('settings', { ...settings, withdraw_min: 500, withdraw_verified: 1 });
  expect(await anna.get('/api/wallet')).toMatchObject({ withdraw_min: 500 });
  untie(anna);
  // 600 is above the new minimum of 500, so the 403 can only come from the missing badge. The same
  // request passes once the old settings are back.
  const wanted = { amount: 600, method: 'phone', card: '79215551804' };
  expect((await anna.ask('POST', '/api/wallet/withdraw', wanted)).status).toBe(403);
  const [last] = await admin.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'settings', details: 'Минимальная сумма вывода: 500 · Вывод только с галочкой: да' });
  // A save from an old form changes only the edited field.
  await set('settings', { ...settings, ref_reward: 70, seen: settings });
  // In the old form withdraw_min equals what was seen, so the 500 set meanwhile stays. ref_reward
  // differs from what was seen, and just that is written.
  expect(await admin.get('/api/admin/settings')).toMatchObject({ withdraw_min: 500, withdraw_verified: true, ref_reward: 70 });
  // Without `seen` there is nothing to compare with, so each field is written as it stands, and
  // the earlier settings return.
  await set('settings', settings);
  expect((await anna.ask('POST', '/api/wallet/withdraw', wanted)).status).toBe(200);
  const { plans } = await admin.get<PremiumPrices>('/api/admin/premium-prices');
  const seen = Object.fromEntries(plans.map(({ key, price, old_price, badge, enabled }) => [key, { price, old_price, badge, enabled }]));
  // Two saves from the same old view, each with another price edited. The second still carries the
  // old price of m3, yet must not undo the 450: the result is 180 and 450, with the third plan
  // untouched.
  await set('premium-prices', { ...seen, m3: { ...seen.m3, price: 450 }, seen });
  await set('premium-prices', { ...seen, m1: { ...seen.m1, price: 180 }, seen });
  expect((await anna.get<PremiumInfo>('/api/premium')).plans.map(({ price }) => price)).toEqual([180, 450, 1590]);
  await set('premium-prices', seen);
  await set('boost-price', { price: 4, days: 30, max: 1000 });
});

test('an address is banned with all who were there of late and were shown, but not the staff, until the ban is lifted', async () => {
  const [admin, moderator, anna, boris, clara, dina, late] = [
    ...[await employed('admin'), await employed('moderator')],
    ...[await newcomer(), await newcomer(), await newcomer(), await newcomer(), await newcomer()],
  ];
  // `users` stands for the accounts the administrator was shown before confirming.
  const ban = (who: Person, users?: number[]) =>
    admin.ask<{ ip: string; banned: number }>('POST', '/api/admin/ipbans', { user_id: who.me.id, reason: 'Накрутка', users });
  // In this test, all come from the same machine.
  expect((await ban(anna)).status).toBe(400);
  const [ip, old] = ['203.0.113.7', '203.0.113.8'];
  // Writes a sighting straight into the table, as the test can't really come from elsewhere.
  // `days` moves it into the past.
  const seen = ({ me }: Person, where: string, days = 0) =>
    service.db.put('addresses', { user_id: me.id, ip: where, seen_at: Date.now() - days * 86_400_000 });
  for (const who of [moderator, anna, boris]) seen(who, ip);
  // Clara had this address a month ago, and Anna another one.
  seen(clara, ip, 30);
  seen(anna, old, 30);
  seen(dina, old);
  // `ips` holds the old address too, but a ban would close just the recent one. Of those seen
  // there, the moderator is left out as staff and Clara because it was a month ago.
  const { ips, same_ip_users, closes } = await admin.get<UserAddresses>(`/api/admin/users/${anna.me.id}/ip`);
  expect(ips).toContain(old);
  expect(same_ip_users).toContainEqual({ username: boris.me.username, name: boris.me.name, banned: false });
  expect([closes.ips, closes.users.map(({ id }) => id)]).toEqual([[ip], [anna.me.id, boris.me.id]]);

  // Comes to the address after the list was shown. A ban for the two people listed must not reach
  // an account nobody has looked at.
  seen(late, ip);
  expect((await ban(anna, [anna.me.id, boris.me.id])).body).toEqual({ ip, banned: 2 });
  const status = async (who: Person) => (await who.ask('GET', '/api/me')).status;
  // Two are signed out. The moderator, the one from a month ago, the one at the old address and
  // the late one go on as before.
  expect(await Promise.all([anna, boris, moderator, clara, dina, late].map(status))).toEqual([401, 401, 200, 200, 200, 200]);
  // The address is known even after the devices were signed out.
  expect((await admin.get<UserAddresses>(`/api/admin/users/${anna.me.id}/ip`)).ips).toContain(ip);
  // Signing up is checked by the event itself, since a real request would come from the test's own
  // machine.
  expect(() => service.events.tell('signing up', { address: ip, body: {} })).toThrow('С этого адреса');
  expect(await admin.get('/api/admin/ipbans')).toMatchObject([{ ip, reason: 'Накрутка' }]);
  // An account that was banned by itself stays banned.
  await admin.post(`/api/admin/users/${late.me.id}/ban`, { banned: true });
  // Two are freed, those whom this ban had closed. The third account was banned by itself in the
  // meantime, so it isn't counted and stays banned.
  expect(await admin.ask('DELETE', `/api/admin/ipbans/${encodeURIComponent(ip)}`)).toMatchObject({ status: 200, body: { freed: 2 } });
  const isBanned = async ({ me }: Person) => (await admin.get<AdminUserCard>(`/api/admin/users/${me.id}`)).banned;
  expect(await Promise.all([anna, boris, late].map(isBanned))).toEqual([false, false, true]);
  expect(await admin.get('/api/admin/ipbans')).toEqual([]);
});

test('what somebody has written goes from every chat and the feed; the rest stays', async () => {
  const [admin, anna, boris] = [await employed('admin'), await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  await anna.say(id, 'Купите слона');
  const more = { chat_id: id, sender_id: anna.me.id, type: 'text', text: 'Купите слона', created_at: Date.now() } as const;
  // Added directly to the table, as 300 requests would take long. The number is there to make the
  // deletion a large one.
  for (let i = 0; i < 300; i++) service.db.add('messages', more);
  await boris.say(id, 'Не хочу');
  await anna.post('/api/posts', { text: 'Слоны недорого' });
  const { id: channel } = await boris.post<Chat>('/api/chats', {
    type: 'channel',
    title: 'Зоопарк',
    is_public: true,
    username: 'zoo_words',
  });
  const [news, post] = [
    await boris.say(channel, 'Открыто до шести'),
    await boris.post<{ id: number }>('/api/posts', { text: 'Был в зоопарке' }),
  ];
  await anna.post(`/api/chats/${channel}/join`);
  const comments = [`/api/messages/${news.id}/comments`, `/api/posts/${post.id}/comments`];
  for (const path of comments) await anna.post(path, { text: 'А у меня слоны' });
  const purge = (who: Person) => admin.ask('POST', `/api/admin/users/${who.me.id}/purge`, { posts: true });
  expect((await purge(admin)).status).toBe(403);
  // One message that was sent, 300 added to the table and 2 comments make 303.
  expect((await purge(anna)).body).toEqual({ messages: 303, posts: 1 });
  // So many deletions reach the client as a single frame.
  expect(await boris.hear('chat_reload')).toEqual({ chat_id: id });
  // The reload was awaited before this, so single deletions aren't just late: none were sent.
  expect(boris.frames.filter(({ t }) => t === 'message_delete')).toEqual([]);
  for (const path of comments) expect(await boris.get(path)).toEqual([]);
  // The post in the channel stays, but its counter has to follow the deleted comment.
  expect((await boris.get<Message[]>(`/api/chats/${channel}/messages`)).find(({ id }) => id === news.id)).toMatchObject({ comments: 0 });
  const left = JSON.stringify(await boris.get(`/api/chats/${id}/messages`));
  expect([left.includes('слона'), left.includes('Не хочу')]).toEqual([false, true]);
});

test('a gift that is being given away costs what was seen, and can neither go nor run out before the draw', async () => {
  const [admin, anna] = [await employed('admin'), await newcomer()];
  const kind = { name: 'Летучая рыба', emoji: '🐟', price: 19.99, limit: 0, tier: 'rare', bg: ['#ffffff', '#3366ff'] };
  await admin.post('/api/admin/gifts', kind);
  const { key } = (await anna.get<GiftCatalogItem[]>('/api/gifts/catalog')).find(({ name }) => name === kind.name)!;
  const { id } = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Приз', is_public: false });
  // `price` is what the organizer saw. If the shop asks another price, the giveaway is refused
  // instead of costing more than expected.
  const run = (price: number) => anna.ask('POST', `/api/chats/${id}/giveaways`, { kind: 'gift', item: key, winners: 3, hours: 1, price });
  expect([(await run(19)).status, (await run(19.99)).status]).toEqual([409, 200]);
  // Three gifts at 19.99 are paid in advance: 1000 − 59.97 = 940.03.
  expect((await anna.get<WalletInfo>('/api/wallet')).balance).toBe(940.03);
  expectSoundBooks(service.db);
  // Until the draw the gift is still owed to the winners, so it can be neither deleted nor limited
  // to 5. Taking it off sale two lines below is possible, as that takes nothing from them.
  expect((await admin.ask('DELETE', `/api/admin/gifts/${key}`)).status).toBe(409);
  expect((await admin.ask('POST', '/api/admin/gifts', { ...kind, key, limit: 5 })).status).toBe(409);
  await admin.post(`/api/admin/gifts/${key}/active`, { active: false });

  // The price rises before the draw. The winner can't get more for the gift than the organizer has paid.
  const boris = await (await newcomer()).listen();
  // The channel isn't public, so he is made a member directly in the table.
  service.db.add('members', { chat_id: id, user_id: boris.me.id, role: 'member', read: 0 });
  const giveaway = service.db.number`SELECT max(id) FROM giveaways`;
  await boris.post(`/api/giveaways/${giveaway}/join`);
  await admin.post('/api/admin/gifts', { ...kind, key, price: 5000 });
  // Moves the end of this giveaway into the past; `data` holds its number, so other giveaways keep
  // their time.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends' AND data = ${giveaway}`;
  service.timers.begin();
  await boris.hear('message', ({ type }: Message) => type === 'giveaway_result');
  // The prize keeps the 19.99 paid for it, though the shop has asked 5000 since.
  expect(await boris.get(`/api/users/${boris.me.id}/gifts`)).toMatchObject([{ name: kind.name, price: 19.99 }]);
});

test('a gift comes into the shop, changes its price unseen by nobody, is granted once, and stays with those who have it', async () => {
  const [admin, anna, boris] = [await employed('admin'), await (await newcomer()).listen(), await newcomer()];
  const kind = { name: 'Бумажный кораблик', emoji: '⛵', price: 40, limit: 2, tier: 'epic', bg: ['#ffffff', '#3366ff'], media: null };
  const save = (more: object = {}) => admin.ask('POST', '/api/admin/gifts', { ...kind, ...more });
  const office = async () => (await admin.get<GiftOffice>('/api/admin/gifts')).list.find(({ name }) => name === kind.name) as AdminGift;
  const shop = async () => (await anna.get<GiftCatalogItem[]>('/api/gifts/catalog')).find(({ name }) => name === kind.name);

  // Each entry spoils one field of an otherwise valid gift, so the 400 can be traced to that
  // field.
  for (const wrong of [{ price: 0 }, { name: ' ' }, { bg: ['red', '#3366ff'] }, { tier: 'limited' }, { media: '/uploads/none.png' }])
    expect((await save(wrong)).status).toBe(400);
  // Sent again, as after a lost answer.
  expect([(await save()).status, (await save()).status, (await save({ price: 50 })).status]).toEqual([200, 200, 409]);
  // The repeated save was answered with 200 but added no second gift of this name.
  expect((await admin.get<GiftOffice>('/api/admin/gifts')).list.filter(({ name }) => name === kind.name)).toHaveLength(1);
  await anna.hear('gifts_changed');
  // The gift was entered as "epic", but one with a limit appears in the shop as "limited".
  expect(await shop()).toMatchObject({ tier: 'limited', limit: 2, left: 2 });
  const { key } = await office();

  // Taken before the price changes, so that it can play the outdated form in the next two saves.
  const seen = await office();
  await save({ key, price: 60, seen });
  // A save from an old form would undo the new price.
  expect([(await save({ key, name: 'Кораблик', seen })).status, (await save({ key, price: 60, seen })).status]).toEqual([409, 200]);
  const give = (price: number) => anna.ask('POST', '/api/gifts/send', { to_user_id: boris.me.id, gift: key, price });
  // The buyer sends the price they saw. The old 40 is refused, so nobody pays 60 unawares.
  expect([(await give(40)).status, (await give(60)).status]).toEqual([409, 200]);
  const grant = { username: `@${boris.me.username}`, gift: key, count: 0, message: 'За песню', key: 'g' };
  for (const _ of 'ab') await admin.post('/api/admin/gifts/grant', grant);
  const shelf = () => boris.get<OwnedGift[]>(`/api/users/${boris.me.id}/gifts`);
  // Granted twice with one key, it came once: two gifts in all, newest first, with the serials 2
  // and 1.
  expect(await shelf()).toMatchObject([{ serial: 2, message: 'За песню' }, { serial: 1 }]);
  // A new key makes this a new grant, but both pieces of the limit of 2 are handed out.
  expect((await admin.ask('POST', '/api/admin/gifts/grant', { ...grant, key: 'h' })).status).toBe(409);
  // Two already exist, so the limit can't fall to 1.
  expect((await save({ key, limit: 1 })).status).toBe(400);

  // Returning a gift brings a share of what it cost, not of today's price.
  await save({ key, price: 900 });
  // Index 1 is the older gift, bought for 60. Its return brings 48, which is 80 percent of that;
  // the same share of today's 900 would be 720.
  const sell = async (price: number) => boris.ask('POST', `/api/gifts/${(await shelf())[1].id}/convert`, { price });
  expect((await sell(48.01)).status).toBe(409);
  expect((await sell(48)).body).toEqual({ amount: 48 });
  await admin.ask('DELETE', `/api/admin/gifts/${key}`);
  // Deleting a gift that somebody owns takes it out of the shop. The office still lists it as
  // inactive, and the owner keeps theirs.
  expect([await shop(), (await office()).active, (await shelf()).length]).toEqual([undefined, false, 1]);
  await admin.post(`/api/admin/gifts/${key}/active`, { active: true });
  // Back on sale, it has none left: the piece that was returned doesn't become available again.
  expect(await shop()).toMatchObject({ left: 0 });
  expect((await admin.ask('POST', '/api/admin/gifts/settings', { sell_pct: 0 })).status).toBe(400);
  expectSoundBooks(service.db);
});
