/*
 * Checks friendships, people search, suggestions and birthdays, mostly through the HTTP routes.
 * Each test that needs people makes its own, and its steps build on the state left by earlier
 * ones, so their order matters. Those who call `listen` can hear frames and count as online.
 */
import { expect, test } from 'vitest';
import type { FriendLists, PersonResult } from '#common/types';
import { birthdaysOn, today } from '../people/birthdays';
import { newcomer, type Person, useService } from '../testing';

useService();

/**
 * The ids in a fixed order: friends, incoming, outgoing. The expected arrays below rely on it.
 */
const lists = async (who: Person) => {
  const { friends, incoming, outgoing } = await who.get<FriendLists>('/api/friends');
  return [friends, incoming, outgoing].map((list) => list.map(({ id }) => id));
};

test('people ask, agree, decline and part, and both sides hear of it', async () => {
  const [anna, boris, vera] = [await (await newcomer()).listen(), await (await newcomer()).listen(), await newcomer()];
  const [a, b, v] = [anna, boris, vera].map(({ me }) => me.id);
  await anna.post(`/api/friends/${b}`);
  // The second ask finds the first request and adds nothing, so the lists below hold one entry
  // each.
  await anna.post(`/api/friends/${b}`);
  // Also for other tabs of the same browser.
  expect(await anna.hear('friend')).toMatchObject({ type: 'changed', user: { id: b } });
  expect(await boris.hear('friend')).toMatchObject({ type: 'request', user: { id: a } });
  expect([await lists(anna), await lists(boris)]).toEqual([
    [[], [], [b]],
    [[], [a], []],
  ]);
  // Asking somebody who has already asked accepts their request.
  await boris.post(`/api/friends/${a}`);
  expect(await anna.hear('friend')).toMatchObject({ type: 'accepted', user: { id: b } });
  expect([await lists(anna), await lists(boris)]).toEqual([
    [[b], [], []],
    [[a], [], []],
  ]);

  expect(await vera.get(`/api/friends?user_id=${a}`)).toMatchObject({ friends: [{ id: b }] });
  // Vera is no friend of Anna, so this setting closes the list that she could read a moment ago.
  await anna.ask('PATCH', '/api/me', { privacy: { friends: 'friends' } });
  expect((await vera.ask('GET', `/api/friends?user_id=${a}`)).body.error).toBe('Пользователь скрыл список друзей');

  // A request that was accepted meanwhile can't be taken back.
  await anna.ask('DELETE', `/api/friends/${b}`, { request: true });
  expect(await lists(anna)).toEqual([[b], [], []]);

  await boris.ask('DELETE', `/api/friends/${a}`);
  expect(await anna.hear('friend')).toMatchObject({ type: 'changed' });
  expect(await lists(anna)).toEqual([[], [], []]);

  // Blocking somebody ends the friendship and requests.
  await vera.post(`/api/friends/${a}`);
  await anna.post(`/api/blocks/${v}`);
  expect(await lists(anna)).toEqual([[], [], []]);
  // Vera is refused because Anna blocked her. Anna's 400 below is for asking herself.
  expect((await vera.ask('POST', `/api/friends/${a}`)).status).toBe(403);
  expect((await anna.ask('POST', `/api/friends/${a}`)).status).toBe(400);
});

test('whoever is declined again and again has to wait', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // Declining at once removes the request, so each round starts without a bond and counts as a new
  // attempt.
  const ask = async () => {
    const { status } = await anna.ask('POST', `/api/friends/${boris.me.id}`);
    await boris.ask('DELETE', `/api/friends/${anna.me.id}`);
    return status;
  };
  // Declining doesn't reset the count for this pair: five requests pass and the sixth is refused.
  expect([await ask(), await ask(), await ask(), await ask(), await ask(), await ask()]).toEqual([200, 200, 200, 200, 200, 429]);
});

test('people are found by what they let others know', async () => {
  const [seeker, open, hidden, closed] = [await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  const year = Number(today().slice(0, 4));
  // Puts the birthday on today's date: if today is 2027-03-01, age 30 gives 1997-03-01.
  const born = (age: number) => ({ birth_date: `${year - age}${today().slice(4)}`, city: 'Орёл-Северный', gender: 'f' });
  const change = (who: Person, name: string, age: number, privacy: object) => who.ask('PATCH', '/api/me', { ...born(age), name, privacy });
  await change(open, 'Прасковья Открытая', 30, { birthday: 'all' });
  await change(hidden, 'Прасковья Скромная', 30, { birthday: 'all', hide_birth_year: true });
  await change(closed, 'Прасковья Закрытая', 30, { birthday: 'all', closed: true });
  const [o, h, c] = [open, hidden, closed].map(({ me }) => me.id);

  // Keeps only the three people of this test, so others in the database can't disturb the result.
  const find = async (query: string) =>
    (await seeker.get<PersonResult[]>(`/api/people/search?${query}`)).map(({ id }) => id).filter((id) => [o, h, c].includes(id));
  // A closed profile turns up by name alone, and any further filter that is set drops it. A hidden
  // birth year also keeps a person out of age filters, but not out of birthday ones. Empty
  // parameters count as absent, and the city matches in any case, with `е` for `ё`, by its
  // beginning.
  const cases: [string, number[]][] = [
    ['q=прасковья', [o, h, c]],
    ['q=прасковья&city=&gender=&age_min=&age_max=&bday=&online=', [o, h, c]],
    ['q=прасковья&gender=m', []],
    ['city=орел', [o, h]],
    ['age_min=30&age_max=30', [o]],
    ['age_min=31', []],
    ['age_max=29', []],
    ['bday=today&q=прасковья', [o, h]],
    ['bday=month&q=прасковья', [o, h]],
    ['online=1', []],
  ];
  // The query stands beside its result so that a failure shows which case it was.
  for (const [query, expected] of cases) expect([query, await find(query)]).toEqual([query, expected]);
  await open.listen();
  expect(await find('online=1')).toEqual([o]);

  const [first, second] = await seeker.get<PersonResult[]>('/api/people/search?q=прасковья');
  expect(first).toMatchObject({ friend: null, city: 'Орёл-Северный', bday_today: true, birthday: `${year - 30}${today().slice(4)}` });
  // With the year hidden, the date keeps its leading dash, such as `-03-01`.
  expect(second.birthday).toBe(`-${today().slice(4)}`);
  // Three people share this city, yet it is listed once.
  expect(await seeker.get('/api/people/cities?q=ОРЕЛ')).toEqual(['Орёл-Северный']);

  // A query of nothing but emoji must still filter by name, not count as empty.
  await open.ask('PATCH', '/api/me', { name: '🦄🔥' });
  expect([await find('q=🦄'), await find('q=🌵')]).toEqual([[o], []]);
});

test('friends of friends are suggested, with the number of friends in common', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  // Boris answers each request with his own, which makes him a friend of both.
  for (const other of [anna, vera]) {
    await other.post(`/api/friends/${boris.me.id}`);
    await boris.post(`/api/friends/${other.me.id}`);
  }
  expect(await anna.get('/api/friends/suggestions')).toMatchObject([{ id: vera.me.id, mutual: 1, friend: null }]);
  // Boris is the only link between the two, so hiding his list leaves nothing to suggest.
  await boris.ask('PATCH', '/api/me', { privacy: { friends: 'nobody' } });
  expect(await anna.get('/api/friends/suggestions'), 'a hidden list shows itself here neither').toEqual([]);
});

// Those born on 29 February celebrate on 1 March in a year without that day, such as 2027. In the
// leap year 2028 they keep their own date.
test.each([
  ['2027-03-01', ['03-01', '02-29']],
  ['2028-02-29', ['02-29']],
  ['2028-03-01', ['03-01']],
])('on %s those of %j have their birthday', (date, days) => expect(birthdaysOn(date)).toEqual(days));
