/*
 * Tests the two halves of the phone book search: `parseVcf` on the text of single cards, then
 * `lookup` against a service that records the hashes it is sent.
 */
import { expect, test, vi } from 'vitest';
import { service } from '#core/standin';
import { lookup } from './lookup';
import { parseVcf } from './vcard';

const card = (...lines: string[]) => ['BEGIN:VCARD', ...lines, 'END:VCARD'].join('\r\n');
const NOBODY = { name: '', phones: [], emails: [] };

// Fields that a case does not name must come out empty. In the picture case, the "==" at the end
// must not swallow the TEL line below it, as only lines marked quoted-printable are joined that
// way.
test.each([
  ['the full name, whichever comes first', ['N:Орлова;Елена;;;', 'FN:Лена', 'TEL:1'], { name: 'Лена', phones: ['1'] }],
  ['the parts of a name in order', ['N:Орлова;Лена;;;', 'TEL:1'], { name: 'Лена Орлова', phones: ['1'] }],
  ['a number in two lines', ['TEL;TYPE=CELL:+7 900', ' 1234567'], { phones: ['+7 9001234567'] }],
  ['grouped lines', ['item1.TEL:1', 'item2.EMAIL;X=Y:a@b.ru'], { phones: ['1'], emails: ['a@b.ru'] }],
  ['no name from notes and nicknames', ['NOTE:Сосед', 'NICKNAME:Лёлик', 'TEL:1'], { phones: ['1'] }],
  ['encoded letters', ['FN;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:=D0=90=D0=BD=D1=8F 100%', 'TEL:1'], { name: 'Аня 100%', phones: ['1'] }],
  [
    'an encoded name in several lines, and a picture that ends as those do',
    [
      'N;ENCODING=QUOTED-PRINTABLE:=D0=9E=D1=80=D0=BB=',
      '=D0=BE=D0=B2=D0=B0;=D0=',
      '=90=D0=BD=D1=8F',
      'PHOTO;ENCODING=BASE64:/9j/4A==',
      'TEL:1',
    ],
    { name: 'Аня Орлова', phones: ['1'] },
  ],
  ['letters of another encoding as they are', ['FN;ENCODING=QUOTED-PRINTABLE:=C0=ED', 'TEL:1'], { name: '=C0=ED', phones: ['1'] }],
])('a card gives %s', (_, lines, entry) => {
  // Whatever stands before the first BEGIN:VCARD has to be dropped.
  expect(parseVcf(`before ${card(...lines)}`)).toEqual([{ ...NOBODY, ...entry }]);
});

test('cards without a number or an address are nobody', () => {
  expect(parseVcf(`${card('FN:Никто')}\n${card('FN:Кто-то', 'TEL:1')}`)).toEqual([{ ...NOBODY, name: 'Кто-то', phones: ['1'] }]);
  expect(parseVcf('')).toEqual([]);
});

const person = (name: string, ...phones: string[]) => ({ ...NOBODY, name, phones });

test('numbers leave the device as hashes, once each and in batches, and nobody is found twice', async () => {
  const many = Array.from({ length: 6000 }, (_, at) => person(`№ ${at}`, `+7900${String(at).padStart(7, '0')}`));
  const sent: string[][] = [];
  service.always = ({ path, body }) => {
    if (path !== '/api/contacts/discover') return undefined;
    const hashes = body!.hashes as string[];
    sent.push(hashes);
    // Every batch gets the same user back, so three answers must still make one match.
    return { found: [{ user: { id: 5, name: 'Пятый' }, hash: hashes[0], contact: false }] };
  };
  // The same number as the first, in another format and under another name.
  const matches = await lookup([...many, person('Позже', '8 900 000-00-00'), person('Последний', '+4915112345678')]);
  // The 6002 entries hold 6001 different numbers, which makes two batches of 3000 and one hash
  // left over.
  expect(sent.map((hashes) => hashes.length)).toEqual([3000, 3000, 1]);
  expect(sent[0][0]).toMatch(/^[\da-f]{64}$/);
  // Setting a key again in a `Map` changes its value but not its place. The shared number is
  // therefore still the first hash sent, yet bears the name of the later entry.
  expect(matches).toEqual([{ user: { id: 5, name: 'Пятый' }, contact: false, name: 'Позже' }]);

  // A short number such as 112 gives no key, so `lookup` has nothing to hash and throws.
  await expect(lookup([person('Скорая', '112')])).rejects.toThrow('нет номеров или почты');
  vi.stubGlobal('crypto', {});
  await expect(lookup(many)).rejects.toThrow('https');
  vi.unstubAllGlobals();
});
