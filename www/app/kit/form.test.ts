/*
 * Runs forms, choices, switches and tabs in a real page and checks what the user sees while an
 * answer is pending, after a refusal and after a late reply. The tests settle the promises
 * themselves, so each state can be examined before the next one begins. What they attach to the
 * body is cleared after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ApiError } from '#core/api';
import { choices, segmented } from './choices';
import { bindForm, field } from './form';
import { $, $$, h, html } from './html';
import { flip, switchRow } from './rows';
import { tabs } from './tabs';

afterEach(() => document.body.replaceChildren());

test('a refusal stands beneath its field until that changes, and a form is sent once', async () => {
  const form = h<HTMLFormElement>(html`
    <form>${field('name', 'Имя', { value: ' Анна ' })}${field('site', 'Ссылка')}<button class="btn primary">Сохранить</button></form>`);
  document.body.append(form);
  const sent: object[] = [];
  // Settles the promise of the latest `submit`. Each sending replaces it, so a test must send
  // again before it can fail a second time.
  let answer: { done(): void; fail(error: Error): void };
  bindForm(form, {
    check: ({ site }) => ({ site: !site && 'Придумайте ссылку' }),
    submit: (values) => {
      sent.push(values);
      return new Promise<void>((done, fail) => {
        answer = { done, fail };
      });
    },
  });
  const [site, button] = [form.site as HTMLInputElement, $<HTMLButtonElement>('.btn', form)!];
  const refusals = () => $$('.hint.error', form).map((text) => text.textContent);

  // `site` is still empty, so `check` stops the form before `submit`, and `sent` stays empty.
  button.click();
  expect(refusals()).toEqual(['Придумайте ссылку']);
  expect(document.getElementById(site.getAttribute('aria-describedby')!)?.textContent).toBe('Придумайте ссылку');
  expect(document.activeElement).toBe(site);
  await userEvent.type(site, 'anna');
  expect(refusals()).toEqual([]);

  // The second submit finds the button busy and is dropped, which leaves one entry in `sent`. The
  // spaces around `Анна` are trimmed on the way.
  button.click();
  form.requestSubmit();
  expect(sent).toEqual([{ name: 'Анна', site: 'anna' }]);
  expect(button.disabled).toBe(true);
  answer!.fail(new ApiError('Имя занято', 400, { field: 'name' }));
  await vi.waitFor(() => expect(refusals()).toEqual(['Имя занято']));
  // After the refusal the button works again, the typed text is kept, and the invalid field is the
  // one named in the error's data, not the last one edited.
  expect([button.disabled, site.value, form.elements.namedItem('name')]).toEqual([false, 'anna', $('[aria-invalid]', form)]);

  // A refusal without a field disappears as soon as any field changes.
  button.click();
  // With two fields and no `field` in the error, the form can't tell which one is meant, so the
  // text goes above the button. Sending again has already removed the earlier refusal.
  answer!.fail(new ApiError('Это имя уже занято', 409));
  await vi.waitFor(() => expect(refusals()).toEqual(['Это имя уже занято']));
  await userEvent.type(site, 's');
  expect(refusals()).toEqual([]);
});

test('arrow keys go round a choice, which is one stop of the Tab key, and counts once it is settled', async () => {
  const group = h(
    segmented(
      'Пол',
      [
        { value: 'm', label: 'Мужской' },
        { value: 'f', label: 'Женский' },
      ],
      'm',
    ),
  );
  document.body.append(group);
  const chosen: string[] = [];
  const choice = choices(group, (value) => chosen.push(value));
  await userEvent.tab();
  // From `m` the keys go to `f`, round to `m`, and with End to `f` again. None of these steps is
  // reported: the callback runs once, with the final value, when Tab leaves the group.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{End}');
  expect([chosen, choice.value, document.activeElement?.textContent]).toEqual([[], 'f', 'Женский']);
  await userEvent.tab();
  expect(chosen).toEqual(['f']);
  expect($$('[tabindex="0"]', group)).toHaveLength(1);
});

test('a switch turns back when its change is refused', async () => {
  const row = h(switchRow('pin', 'Закрепление', false));
  expect(flip(row, () => Promise.reject(new ApiError('Нельзя', 403)))).toBe(true);
  await vi.waitFor(() => expect(row.ariaChecked).toBe('false'));
  // A refused change mustn't block the row, so the next flip has to be accepted as well.
  expect(flip(row, () => Promise.resolve())).toBe(true);
});

test('what comes late for one part of a page never shows in another', async () => {
  const box = h(html`<div></div>`);
  document.body.append(box);
  let late = () => {};
  const parts = tabs(
    box,
    {
      media: {
        label: 'Медиа',
        // Keeps the pane of the first tab for later and ignores the aborted signal on purpose.
        // Even then its text must not turn up in the pane that is shown by now.
        draw: (pane, signal) => {
          late = () => pane.append(`поздно ${signal.aborted}`);
        },
      },
      files: { label: 'Файлы', draw: (pane) => pane.append('план.pdf') },
    },
    { label: 'Вложения' },
  );
  $('[data-value="files"]', box)!.click();
  late();
  expect([parts.current, $('[role="tabpanel"]', box)!.textContent]).toEqual(['files', 'план.pdf']);
});
