/*
 * Checks how a remote list deals with failures, late answers, paging and a returning connection.
 * `setUp` records each request in `asked`, in the order they were sent, and a test settles them by
 * hand, so it decides which answer comes late or fails. The indexes therefore count all requests
 * of one list: first load, retries, queries, reloads and further pages. An index that exists too
 * early or too late means a request too many or too few.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ApiError } from '#core/api';
import { bus } from '#core/bus';
import { $, h, html } from './html';
import { remoteList } from './remotelist';

afterEach(() => document.body.replaceChildren());

interface Person {
  id: number;
  name: string;
}

/** A list whose requests the test answers. */
function setUp() {
  const asked: { query: string; after?: number; answer(items: Person[], next?: number): void; refuse(status?: number): void }[] = [];
  const box = h(html`<div style="height:500px;overflow-y:auto"></div>`);
  document.body.append(box);
  const list = remoteList<Person, number>(box, {
    search: 'Поиск',
    load: ({ query, after }) =>
      new Promise((done, fail) => {
        asked.push({
          query,
          after,
          answer: (items, next) => done({ items, next }),
          // Without a status, the error stands for a lost connection; with one, the service itself
          // has refused. The last test relies on this difference.
          refuse: (status) => fail(new ApiError(status ? 'Список закрыт' : 'Нет соединения с сервером', status)),
        });
      }),
    row: ({ name }) => html`<div class="item" style="height:50px">${name}</div>`,
    empty: (query) => html`<p>${query ? 'Никого не найдено' : 'Пусто'}</p>`,
  });
  const type = (text: string) => {
    list.input!.value = text;
    // Setting `value` by script sends no event, so the list wouldn't notice the new text.
    list.input!.dispatchEvent(new Event('input'));
  };
  const shows = (text: string) => vi.waitFor(() => expect(box.textContent).toContain(text));
  return { asked, box, list, type, shows };
}

const person = (id: number, name = `Участник ${id}`): Person => ({ id, name });

test('what fails can be tried again, and late answers change nothing', async () => {
  const { asked, box, list, type, shows } = setUp();
  expect($('.sk', box)).not.toBeNull();
  asked[0].refuse();
  await shows('Нет соединения с сервером');
  $('[data-act="again"]', box)!.click();
  expect($('.sk', box)).not.toBeNull();

  type('анна');
  // Request 1 is the retry from the click above. It stays open for now, to be answered once its
  // query is out of date.
  await vi.waitFor(() => expect(asked[2]?.query).toBe('анна'));
  asked[2].answer([person(2, 'Анна')]);
  await shows('Анна');
  asked[1].answer([person(1, 'Борис')]);
  type('я');
  await vi.waitFor(() => expect(asked[3]?.query).toBe('я'));
  // Boris must not have replaced Anna, and her row stays until the new query is answered.
  expect(box.textContent).toContain('Анна');
  asked[3].answer([]);
  await shows('Никого не найдено');
  // The answer belongs to an earlier query.
  type('ян');
  await vi.waitFor(() => expect(asked[4]?.query).toBe('ян'));
  asked[4].refuse();
  await shows('Нет соединения с сервером');
  expect(box.textContent).not.toContain('Никого не найдено');

  // If a reload fails, the rows stay.
  void list.reload();
  // There is no wait here: `reload` has to send its request before it returns, or `asked[5]` would
  // be undefined.
  asked[5].answer([person(3, 'Яна')]);
  await shows('Яна');
  void list.reload();
  asked[6].refuse();
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('Нет соединения с сервером'));
  expect(box.textContent).toContain('Яна');

  // After a new query, the old rows would look like its results.
  type('зоя');
  await vi.waitFor(() => expect(asked[7]?.query).toBe('зоя'));
  asked[7].refuse();
  await shows('Повторить');
  expect(box.textContent).not.toContain('Яна');
  $('[data-act="again"]', box)!.click();
  asked[8].answer([person(4, 'Зоя')]);
  await shows('Зоя');
});

test('further pages come as the user nears the end, once each', async () => {
  const { asked, box, list } = setUp();
  // At 50px a row, a page is 2500px high in a box of 500px, so its end is out of sight until the
  // test scrolls.
  const page = (from: number) => Array.from({ length: 50 }, (_, i) => person(from + i));
  asked[0].answer(page(1), 50);
  // Scrolls on every try, as the first page may not be drawn yet.
  await vi.waitFor(() => {
    box.scrollTop = box.scrollHeight;
    expect(asked[1]?.after).toBe(50);
  });
  asked[1].refuse();
  await vi.waitFor(() => expect($('.remote-end .btn', box)).not.toBeNull());
  $('.remote-end .btn', box)!.click();
  // Somebody has joined meanwhile, which moves the other rows by one.
  asked[2].answer(page(50), undefined);
  // The second page holds 50 to 99, and 50 is already there. It must appear once, which leaves 1
  // to 50 and then 51 to 99.
  await vi.waitFor(() => expect(list.items).toEqual([...page(1), ...page(51).slice(0, 49)]));
  box.scrollTop = box.scrollHeight;
  // Gives a surplus request a frame and a task to show up before the count. The last answer had no
  // `next`, so none may follow.
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  expect(asked).toHaveLength(3);
});

test('the next connection brings what only a connection was missing for, once', async () => {
  const [lost, refused, gone] = [setUp(), setUp(), setUp()];
  lost.asked[0].refuse();
  refused.asked[0].refuse(403);
  gone.asked[0].refuse();
  await Promise.all([lost.shows('Повторить'), refused.shows('Список закрыт'), gone.shows('Повторить')]);
  gone.box.remove();
  // The first event starts the retry, and the other two arrive while it is still open, so they
  // must not start more.
  for (let times = 0; times < 3; times++) bus.emit('ws:open');
  await vi.waitFor(() => expect(lost.asked).toHaveLength(2));
  const page = Array.from({ length: 50 }, (_, at) => person(at + 1));
  lost.asked[1].answer(page, 50);

  // The same for a further page.
  await vi.waitFor(() => {
    lost.box.scrollTop = lost.box.scrollHeight;
    expect(lost.asked).toHaveLength(3);
  });
  lost.asked[2].refuse();
  await vi.waitFor(() => expect($('.remote-end .btn', lost.box)).not.toBeNull());
  bus.emit('ws:open');
  // The retry asks for the page after 50 again, not for the whole list.
  await vi.waitFor(() => expect(lost.asked[3]?.after).toBe(50));
  // A refusal isn't cured by a connection, and a list that has left the document needs no rows:
  // both stay at their first request.
  expect([refused.asked.length, gone.asked.length]).toEqual([1, 1]);
});
