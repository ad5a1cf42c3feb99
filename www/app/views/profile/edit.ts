/*
 * Shows the form for the user's own profile, keeps it in step with `state.me` while it is open,
 * and saves it. Text fields and gender are compared through touched(), the birth date through
 * `known`, and pictures are changed at once without the save button. Saving sends the birth date
 * and gender first, then asks about a new name if needed, then sends the text. Each `me:changed`
 * event leads back into the form through follow().
 */
import { LENGTHS } from '#common/limits';
import { changeMe } from '#core/account/changeme';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { busy, onActs, showError } from '#kit/actions';
import { choices, segmented } from '#kit/choices';
import { birthField } from '#kit/datepick';
import { confirmDlg } from '#kit/dialog';
import { bindForm, field, type Values } from '#kit/form';
import { $, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { changesIn, sending, takeOver, touched } from '#kit/touched';
import { formSheet } from '#kit/unsaved';
import { changeImage, type ImageKind } from './images';
import './edit.css';

const action = (act: string, sign: IconName, label: string, danger = false) =>
  html`<button type="button" class="action${danger && ' danger'}" data-act="${act}">${icon(sign)}<span class="grow">${label}</span></button>`;

const RENAMING = 'Аккаунт подтверждён. После смены имени галочка верификации будет снята — пройти проверку можно будет заново.';

/** Warns before a new name: verified users lose their mark with it, except for the staff. */
async function mayRename(name: string | undefined): Promise<boolean> {
  const { me } = state;
  // An undefined name means that touched() found no change in it. Only a verified user who isn't
  // staff and has really changed the name is asked.
  if (!me?.verified || me.is_admin || name === undefined || name === me.name) return true;
  return !!(await confirmDlg('Сменить имя?', RENAMING, 'Сменить'));
}

export function editProfile(): void {
  const me = state.me!;
  const { el, close, signal } = formSheet({
    title: 'Профиль',
    full: true,
    body: html`
      <form class="form">
        ${field('name', 'Имя', { value: me.name, max: LENGTHS.fullName })}
        ${field('username', 'Логин', { value: me.username, max: LENGTHS.name, plain: true, hint: 'По логину вас смогут найти. Латиница, цифры и _' })}
        ${field('bio', 'О себе', { value: me.bio, max: LENGTHS.bio, lines: true })}
        ${field('city', 'Город', { value: me.city, max: LENGTHS.city })}
        <div class="p-born"></div>
        <div class="p-gender" data-name="gender"><span>Пол</span>${segmented(
          'Пол',
          [
            { value: 'm', label: 'Мужской' },
            { value: 'f', label: 'Женский' },
          ],
          me.gender ?? undefined,
        )}</div>
        <div class="actions">
          ${action('avatar', 'camera', 'Изменить фото')}${action('cover', 'image', 'Изменить обложку')}${me.avatar && action('remove', 'trash', 'Удалить фото', true)}
        </div>
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  const born = birthField(me.birth_date ?? '');
  $('.p-born', el)!.append(born);
  const gender = choices($('.segmented', el)!, () => {});
  const form = $<HTMLFormElement>('form', el)!;
  // The birth date as last received, with null for none. An empty field is also turned into null
  // before comparing, so '' and a missing date count as equal.
  let known = me.birth_date || null;
  const follow = () => {
    const { name, username, bio, city, gender, birth_date } = state.me!;
    takeOver(form, { name, username, bio, city, gender });
    // A date that the user has chosen but not saved stays.
    if ((born.value || null) === known) born.show(birth_date ?? '');
    // Must come after the comparison above. If the field and `known` both hold 1996-05-14 and a
    // new date arrives, the field follows it; with `known` set first, the old date would look like
    // the user's own choice and stay.
    known = birth_date || null;
  };
  bus.on('me:changed', follow, { signal });

  /** Saves the fields about the person. They are sent before the name, because the user may cancel at its warning. */
  const savePerson = async () => {
    const birth_date = born.value || null;
    // A cleared date is sent as null, while a gender that was never chosen isn't sent at all.
    const changes = { ...(birth_date !== known && { birth_date }), ...(gender.value && touched(form, { gender: gender.value })) };
    if (Object.keys(changes).length) await changeMe(changes);
  };
  const save = async ({ name, username, bio, city }: Values) => {
    // Taken before the first await, together with `sent`. savePerson() may set off `me:changed`,
    // and follow() then works on the same form.
    const changes = touched(form, { name, username, bio, city });
    const sent = sending(form);
    await savePerson();
    // After a no, the sheet stays open and none of the text is sent, not even a new bio, while the
    // date and gender are already saved.
    if (!(await mayRename(changes.name))) return;
    if (Object.keys(changes).length) await changeMe(changes);
    // Reached only when the requests have succeeded; after an error the text still counts as
    // unsaved.
    sent();
    // Text typed during the request isn't saved yet, so the page stays open.
    if (!changesIn(form)) close();
    toast('Профиль сохранён');
  };

  // Makes the handler for either picture. "Готово" replaces the longer toast that changeImage()
  // would show by default.
  const image = (kind: ImageKind) => (button: HTMLElement) => void busy(button, () => changeImage(kind, 'Готово'));
  onActs(el, {
    avatar: image('avatar'),
    cover: image('cover'),
    remove: (button) =>
      void busy(button, async () => {
        // Takes effect at once, without the save button. If the request fails, close() isn't
        // reached.
        await changeMe({ avatar: null });
        close();
      }),
  });
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    check: ({ name }) => ({ name: !name && 'Введите имя' }),
    // A toast, since the field that the error is about may be out of sight.
    submit: (values) => save(values).catch(showError),
  });
}
