/*
 * Shows the form for city, age and gender, filled from the current filter. Typing a city fetches
 * names to choose from, and the presets fill the age fields. Nothing is applied until the form is
 * sent: then the sheet closes and the caller gets all the values at once, without this code
 * changing the filter itself.
 */
import * as answers from '#core/answers';
import { api } from '#core/api';
import { debounce, latest } from '#core/async';
import { onActs } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import { filter, type PeopleFilter, typedAges } from './filter';

/**
 * Lower and upper age. An upper 0 means no limit: [50, 0] reads "50+" and is stored in the button
 * as "50,".
 */
const PRESETS = [
  [14, 17],
  [18, 24],
  [25, 34],
  [35, 49],
  [50, 0],
];

const GENDERS = [
  { value: '', label: 'Любой' },
  { value: 'm', label: 'Мужской' },
  { value: 'f', label: 'Женский' },
];

/** The sheet with filters for city, age and gender. */
export function openFilters(onChange: (changes: Partial<PeopleFilter>) => void): void {
  const { body, close, signal } = sheet({
    title: 'Фильтры',
    body: html`
      <form class="find-filter">
        <h2 class="section">Город</h2>
        <label class="search">${icon('location', 20)}
          <input name="city" placeholder="Например, Москва" aria-label="Город" value="${filter.city}" maxlength="60" autocomplete="off"></label>
        <div class="chips" data-cities></div>
        <h2 class="section">Возраст</h2>
        <div class="find-ages">
          ${field('from', 'от', { value: filter.age_min || '', inputmode: 'numeric', max: 3 })}
          ${field('to', 'до', { value: filter.age_max || '', inputmode: 'numeric', max: 3 })}
        </div>
        <div class="chips">${PRESETS.map(
          ([from, to]) =>
            html`<button type="button" class="chip" data-act="ages" data-value="${from},${to || ''}">${to ? `${from}–${to}` : `${from}+`}</button>`,
        )}</div>
        <h2 class="section">Пол</h2>
        ${segmented('Пол', GENDERS, filter.gender)}
        <button class="btn primary wide">Показать</button>
      </form>`,
  });
  const form = $<HTMLFormElement>('form', body)!;
  const input = (name: string) => form.elements.namedItem(name) as HTMLInputElement;
  // The callback is empty because the choice is read only when the form is sent.
  const gender = choices($('.segmented', form)!, () => {});
  const cities = $('[data-cities]', form)!;

  // Each begin() outdates the checks handed out before it, so a slow answer can't replace a newer
  // one.
  const begin = latest();
  const suggest = async () => {
    const current = begin();
    const text = input('city').value.trim();
    // A failed or cancelled request gives null, and the names shown so far stay.
    const names = await api.get(`/api/people/cities?q=${encodeURIComponent(text)}`, { as: answers.texts, signal }).catch(() => null);
    if (!names || !current()) return;
    // A name that is already typed in full needs no chip.
    const others = names.filter((name) => name !== text);
    fill(
      cities,
      html`${others.map((name) => html`<button type="button" class="chip" data-act="city" data-value="${name}">${name}</button>`)}`,
    );
  };
  const soon = debounce(200, () => void suggest());
  signal.addEventListener('abort', soon.cancel);
  input('city').oninput = soon;
  // Offers names at once on opening, before anything is typed.
  soon();

  onActs(form, {
    city({ dataset }) {
      // Drops both the answer on its way and the request still waiting. Otherwise, chips could
      // come back after a city was chosen. Setting the value from code fires no input event, so no
      // new request starts.
      begin();
      soon.cancel();
      input('city').value = dataset.value!;
      cities.replaceChildren();
    },
    ages({ dataset }) {
      haptic(6);
      // "50," splits into "50" and an empty text, which clears the upper field.
      [input('from').value, input('to').value] = dataset.value!.split(',');
    },
  });
  form.onsubmit = (event) => {
    event.preventDefault();
    close();
    // typedAges puts the limits in order, so 40 and 30 arrive as 30 and 40.
    onChange({
      city: input('city').value.trim(),
      ...typedAges(input('from').value, input('to').value),
      gender: (gender.value ?? '') as PeopleFilter['gender'],
    });
  };
}
