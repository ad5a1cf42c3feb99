/*
 * Checks how an open form tells the user's changes from those of others. The form has a control of
 * each kind: inputs, a select, a switch and a segmented choice. The test edits it, takes over a
 * record from elsewhere, then sends it, and after each step compares what still counts as touched.
 */
import { expect, test } from 'vitest';
import { choices, segmented } from './choices';
import { field, selectField } from './form';
import { $, h, html } from './html';
import { switchRow } from './rows';
import { begin, changesIn, sending, takeOver, touched } from './touched';

const LEVELS = ['low', 'high'].map((value) => ({ value, label: value }));

test('a form shows what others change, keeps what the user has touched, and sends only that', () => {
  const form = h(html`
    <form>
      ${field('title', 'Название', { value: 'Поход' })}${field('about', 'Описание', { value: 'Едем', lines: true })}
      ${selectField('wait', 'Пауза', [
        ['0', 'Нет'],
        ['5', '5 секунд'],
      ])}
      ${switchRow('flip', 'Ссылки', true, { id: 'links' })}
      <div data-name="level">${segmented('Уровень', LEVELS, 'low')}</div>
    </form>`);
  document.body.append(form);
  const level = choices($('.segmented', form)!, () => {});
  const [title, about] = ['title', 'about'].map((name) => $<HTMLInputElement>(`[name="${name}"]`, form)!);
  const values = () => ({ title: title.value, about: about.value, level: level.value, links: $('[data-id]', form)!.ariaChecked });
  begin(form);
  expect([changesIn(form), touched(form, values())]).toEqual(['', {}]);

  about.value = 'Едем в пятницу';
  // Each field tests a case: `about` was edited, so null doesn't clear it; the select doesn't
  // offer 99 and stays at '0'; 0 turns the switch off.
  takeOver(form, { title: 'Регата', about: null, wait: 99, links: 0, level: 'high' });
  expect(values()).toEqual({ title: 'Регата', about: 'Едем в пятницу', level: 'high', links: 'false' });
  expect($('select', form)).toHaveProperty('value', '0');
  expect(touched(form, values())).toEqual({ about: 'Едем в пятницу' });

  // The state is captured here, before the title changes, so `sent` clears only `about`.
  const sent = sending(form);
  title.value = 'Гонка';
  sent();
  expect(touched(form, values()), 'changed while it went out').toEqual({ title: 'Гонка' });
  takeOver(form, { title: 'Гонка' });
  expect(changesIn(form), 'others have changed it alike').toBe('');
});
