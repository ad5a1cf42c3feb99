/*
 * Drives the music routes over HTTP against the service that `useService` provides. People made by
 * `newcomer` upload files, turn them into tracks, and then read the same tracks through each
 * other's eyes, so most checks compare what the owner, a copier and a stranger get. `post` and
 * `get` are used where the answer matters, `ask` where the status does. The steps inside a test
 * build on each other: ids and list positions from earlier requests are used later.
 */
import { expect, test } from 'vitest';
import type { ArtistTracks, Message, MusicHome, MusicTrack, Playlist, UploadResult, UserMusic } from '#common/types';
import { newcomer, PASSWORD, type Person, service, useService } from '../testing';

useService();

/**
 * The default body begins with `OggS`, one of the signatures that `isSound` accepts, so a plain
 * call gives a playable file. The name goes into the query as it is, so a caller encodes spaces
 * itself.
 */
async function upload(person: Person, name: string, type = 'audio/ogg', body = `OggS ${name}`): Promise<string> {
  const headers = { Authorization: `Bearer ${person.token}`, 'Content-Type': type };
  const answer = await fetch(`${service.url}/api/upload?name=${name}`, { method: 'PUT', headers, body });
  return ((await answer.json()) as UploadResult).url;
}

/** Adds a track to somebody's music and the catalogue. */
async function bring(person: Person, title: string, artist = ''): Promise<MusicTrack> {
  await person.post('/api/music', { url: await upload(person, 'song.ogg'), title, artist, duration: 12, listed: true });
  // Relies on somebody's music being listed newest first: the track just added is at index 0.
  return (await person.get<MusicTrack[]>('/api/music'))[0];
}

const titles = (tracks: MusicTrack[]) => tracks.map(({ title }) => title);
const find = (person: Person, q: string) => person.get<MusicTrack[]>(`/api/music/all?q=${encodeURIComponent(q)}`);
const del = async (person: Person, path: string) => (await person.ask('DELETE', path)).status;

test('the tunes of a first start sound from any place on, and have their length', async () => {
  const { chart } = await (await newcomer()).get<MusicHome>('/api/music/home');
  expect(chart.length).toBeGreaterThan(10);
  for (const { url, cover, duration } of chart.slice(0, 10)) {
    // Both ends of a range count, so 0-3 asks for four bytes, exactly the Ogg signature. Status
    // 206 shows that the range was honoured and not the whole file sent.
    const part = await fetch(service.url + url, { headers: { Range: 'bytes=0-3' } });
    expect([part.status, await part.text()]).toEqual([206, 'OggS']);
    expect(duration).toBeGreaterThan(3);
    if (cover) expect((await fetch(service.url + cover)).headers.get('content-type')).toBe('image/webp');
  }
});

test('a track stays with those who copied it when its owner leaves the service', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id, url } = await bring(anna, 'Прощальный вальс', 'Анна');
  for (const who of [boris, vera]) await who.post(`/api/music/copy/${id}`);
  // Rows of `tracks` are deleted along with the user in their `user_id`, so the copies last only
  // if the track no longer hangs on this account when it goes.
  expect((await anna.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);
  await boris.ask('PATCH', `/api/music/${id}`, { title: 'Вальс' });
  const names = async (who: Person) => titles(await who.get('/api/music'));
  // A changed title is kept in the copier's own row, and `tracksFor` falls back to the track's
  // title where there is none. So the new name shows for one copier and the old one for the other.
  expect([await names(boris), await names(vera)]).toEqual([['Вальс'], ['Прощальный вальс']]);
  expect((await fetch(service.url + url)).status).toBe(200);
  expect(await find(vera, 'прощальный')).toEqual([]);
});

test('a track that somebody brings is found by all, and stays with those who copied it', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id, url } = await bring(anna, 'Ёлка под дождём', 'Хор Лифтёров');
  // Sent again, as after a lost answer.
  await anna.post('/api/music', { url, title: 'Ёлка под дождём', artist: 'Хор Лифтёров', duration: 12 });
  // The same url sent twice by the same person must give one entry, not two.
  expect(await anna.get('/api/music')).toHaveLength(1);
  // Three files that aren't sound, each for its own reason: neither type nor name fits, a web page
  // under the name of a song, and no bytes at all. The fourth has `ftyp` after four bytes, where
  // `isSound` looks for it.
  const letter = await upload(anna, 'letter.txt', 'text/plain');
  const page = await upload(anna, 'song.mp3', 'audio/mpeg', '<!doctype html>');
  const nothing = await upload(anna, 'song.mp3', 'audio/mpeg', '');
  const phone = await upload(anna, 'song.m4a', 'audio/mp4', '\0\0\0 ftypM4A \0');
  // The urls serve as keys, so they have to differ, or a case would be lost.
  for (const [url, status] of Object.entries({ [letter]: 400, [page]: 400, [nothing]: 400, [phone]: 200 }))
    expect((await anna.ask('POST', '/api/music', { url, title: 'Письмо', artist: '', duration: 1 })).status).toBe(status);
  expect(titles(await find(boris, 'письмо')), 'nobody has offered it to others').not.toContain('Письмо');
  // The phone's track was added last and is therefore first in the list. Without it, the lists
  // below hold just the first track.
  await anna.ask('DELETE', `/api/music/${(await anna.get<MusicTrack[]>('/api/music'))[0].id}`);

  // The query has е for ё, lower case, the beginning of a word, and words from both title and
  // artist. The search has to bridge all of that.
  expect(await find(boris, 'елка лифт')).toMatchObject([{ id, mine: false, liked: false, duration: 12 }]);
  await boris.post(`/api/music/copy/${id}`);
  await boris.post(`/api/music/copy/${id}`);
  // `toMatchObject` also compares the length of arrays, so this fails if the second copy made a
  // second entry.
  expect(await boris.get('/api/music')).toMatchObject([{ id, mine: true }]);

  const names = { title: 'Любимая', artist: '' };
  // Two devices change one name each.
  for (const changed of [{ title: names.title }, { artist: names.artist }])
    expect((await boris.ask('PATCH', `/api/music/${id}`, changed)).status).toBe(200);
  // Both changes must be there: the second request names the artist alone and must leave the new
  // title as it was. Reading with `user_id` shows the owner's names to somebody else.
  expect(await anna.get(`/api/music?user_id=${boris.me.id}`)).toMatchObject([names]);
  expect(titles(await anna.get('/api/music'))).toEqual(['Ёлка под дождём']);

  expect(await del(anna, `/api/music/${id}`)).toBe(200);
  // The second answer is 404 because the track is no longer in this person's music, though it
  // still exists for the one who copied it.
  expect(await del(anna, `/api/music/${id}`)).toBe(404);
  expect(await boris.get('/api/music')).toMatchObject([names]);
  expect(await find(anna, 'лифтеров'), 'it leaves the catalogue with whoever brought it').toEqual([]);
  expect(await del(boris, `/api/music/${id}`)).toBe(200);
  expect(await find(anna, 'лифтеров')).toEqual([]);
});

test('what comes out of a conversation is in nobody else’s catalogue', async () => {
  const [anna, boris, stranger] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  // The name decodes to `Dacha - Kostyor.ogg`, which is split into artist and title below. The
  // duration of 3.6 seconds is expected as 4.
  const media = { url: await upload(anna, 'Dacha%20-%20Kostyor.ogg'), duration: 3.6 };
  const message = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'audio', media });
  // Somebody outside the conversation gets 404, as if there were no such message. A member who
  // picks a text message gets 400.
  expect((await stranger.ask('POST', `/api/music/from-message/${message.id}`)).status).toBe(404);
  const { id: words } = await anna.say(chat, 'Это не музыка');
  expect((await boris.ask('POST', `/api/music/from-message/${words}`)).status).toBe(400);

  await boris.post(`/api/music/from-message/${message.id}`);
  const [track] = await boris.get<MusicTrack[]>('/api/music');
  expect(track).toMatchObject({ title: 'Kostyor', artist: 'Dacha', duration: 4 });
  expect(await find(stranger, 'Kostyor')).toEqual([]);

  // A track from the catalogue stays the same one when it is sent in a chat.
  const shared = await bring(anna, 'Общая');
  const again = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'audio', media: { url: shared.url, title: 'Общая' } });
  await boris.post(`/api/music/from-message/${again.id}`);
  // The track sent from the catalogue keeps its id, and comes first because it was added later.
  expect((await boris.get<MusicTrack[]>('/api/music')).map(({ id }) => id)).toEqual([shared.id, track.id]);

  // After the block, reading the music by user gives 403. The track itself isn't listed, so asking
  // for it by id gives 404 and doesn't tell that it exists.
  await boris.post(`/api/blocks/${stranger.me.id}`);
  expect((await stranger.ask('GET', `/api/music?user_id=${boris.me.id}`)).status).toBe(403);
  expect((await stranger.ask('GET', `/api/users/${boris.me.id}/music`)).status).toBe(403);
  // Neither can it be reached by its id.
  for (const act of ['copy', 'like', 'play']) expect((await stranger.ask('POST', `/api/music/${act}/${track.id}`)).status).toBe(404);
});

test('the chart counts people, the start shows what one heard and likes', async () => {
  // One of them listens from the start, so that the event about the like can be heard below.
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  // Two spellings of one artist, and a third in the request below: all have the same `artist_key`
  // in lower case.
  const [loud, loved] = [await bring(anna, 'Громкая', 'Дуэт Весов'), await bring(anna, 'Любимая', 'дуэт весов')];
  // Five plays by one person on one day count once, since a listen is kept per track, day and
  // person. So this track has 1 and the other 3, and the other must stand higher.
  for (let i = 0; i < 5; i++) await anna.post(`/api/music/play/${loud.id}`);
  for (const person of [anna, boris, vera]) await person.post(`/api/music/play/${loved.id}`);
  expect(await boris.post(`/api/music/like/${loved.id}`)).toEqual({ liked: true });
  expect(await boris.hear('track:liked')).toEqual({ id: loved.id, liked: true });

  const { recent, chart, liked } = await boris.get<MusicHome>('/api/music/home');
  expect([titles(recent), titles(liked)]).toEqual([['Любимая'], ['Любимая']]);
  expect(liked[0].liked).toBe(true);
  const place = (id: number) => chart.findIndex((track) => track.id === id);
  expect(place(loved.id)).toBeLessThan(place(loud.id));
  const artist = await boris.get<ArtistTracks>(`/api/music/artist?name=${encodeURIComponent('ДУЭТ весов')}`);
  // The track with more plays comes first. One person heard both tracks but counts once, which
  // makes 3 listeners, not 4.
  expect([titles(artist.tracks), artist.listeners]).toEqual([['Любимая', 'Громкая'], 3]);
  // The same request takes a like back when there is one.
  expect(await boris.post(`/api/music/like/${loved.id}`)).toEqual({ liked: false });
});

test('the wave leaves out what was just heard, and never ends', async () => {
  const anna = await newcomer();
  const queue = (await anna.get<MusicTrack[]>('/api/music/wave')).map(({ id }) => id);
  // This person has no music of their own, so the wave can draw on the listed tracks and nothing
  // else.
  const all = service.db.number`SELECT count(*) FROM tracks WHERE listed`;
  for (let i = 0; i < 12; i++) {
    const heard = queue.slice(-150);
    const more = (await anna.get<MusicTrack[]>(`/api/music/wave?skip=${heard}`)).map(({ id }) => id);
    expect(more.length).toBeGreaterThan(0);
    // With at least ten listed tracks not yet heard, a whole batch can be new and nothing may
    // repeat: 20 different ones heard out of 30 still leave 10. Below that, repeats are allowed.
    if (new Set(heard).size + 10 <= all) for (const id of more) expect(heard).not.toContain(id);
    // Even when tracks come again, the next one must not be among the last three. `nextOfWave`
    // repeats from the older half of what was heard.
    expect(heard.slice(-3)).not.toContain(more[0]);
    queue.push(...more);
  }
  // Unheard tracks are chosen before repeats, so by now each listed track has come up at least
  // once.
  expect(new Set(queue).size).toBe(all);
});

test('playlists are filled by their owner and heard by others; a profile has its own track', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: track_id } = await bring(anna, 'Чайник');
  expect((await anna.ask('POST', '/api/playlists', { title: ' ' })).status).toBe(400);
  const { id } = await anna.post<Playlist>('/api/playlists', { title: 'Кухня' });
  await anna.post(`/api/playlists/${id}/tracks`, { track_id });
  // Adding a track again is accepted but changes nothing, hence the count of 1 below.
  await anna.post(`/api/playlists/${id}/tracks`, { track_id });
  expect(await boris.get(`/api/playlists?user_id=${anna.me.id}`)).toEqual([{ id, title: 'Кухня', count: 1 }]);
  expect(await boris.get(`/api/playlists/${id}`)).toMatchObject({ title: 'Кухня', tracks: [{ id: track_id, mine: false }] });
  expect((await boris.ask('POST', `/api/playlists/${id}/tracks`, { track_id })).status).toBe(403);
  expect(await del(boris, `/api/playlists/${id}/tracks/${track_id}`)).toBe(403);
  expect(await del(boris, `/api/playlists/${id}`)).toBe(403);

  const music = () => boris.get<UserMusic>(`/api/users/${anna.me.id}/music`);
  // A profile track must be in one's own music. Seeing it in somebody's playlist isn't enough.
  expect((await boris.ask('POST', '/api/me/profile-track', { track_id })).status).toBe(404);
  await anna.post('/api/me/profile-track', { track_id });
  // What plays is shown only while its listener is online, so this has to come before the check.
  await anna.listen();
  await anna.post('/api/me/now-playing', { title: 'Чайник', artist: '', track_id });
  expect(await music()).toMatchObject({ profile_track: { id: track_id }, now_playing: { title: 'Чайник', artist: '' }, count: 1 });

  // Nobody else has this track in their music. Deleting it must also empty the profile and the
  // playlist that pointed to it.
  await del(anna, `/api/music/${track_id}`);
  expect(await music()).toMatchObject({ profile_track: null, count: 0 });
  expect(await anna.get(`/api/playlists/${id}`)).toMatchObject({ count: 0, tracks: [] });
  await anna.ask('DELETE', `/api/playlists/${id}`);
  expect(await anna.get('/api/playlists')).toEqual([]);
});
