/*
 * Collects a description and screenshots in a sheet, uploads the pictures one by one and then
 * posts the report with their addresses. The `shots` array is the shared state: adding and
 * removing change it, and draw rebuilds the strip from it after each change. Each shot owns an
 * object URL for its preview, which is revoked when the shot is removed or when the sheet's signal
 * aborts.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import { hero } from '#components/hero';
import { api } from '#core/api';
import { APP_VER } from '#core/device/version';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { pickFiles, shrinkPicture } from '#kit/files';
import { field } from '#kit/form';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import './settings.css';

/** Sends a bug report to the developers. */
export function bugReport(): void {
  const foot = h(html`<button type="button" class="btn primary wide">${icon('send', 20)}Отправить</button>`);
  const shots: { file: File; address: string }[] = [];
  const resend = resender();
  // `body` comes from the sheet call below, so this may be called only after that call has
  // returned.
  const written = () => $<HTMLTextAreaElement>('textarea', body)!.value.trim();
  const { body, close, signal } = sheet({
    title: 'Нашли баг?',
    full: true,
    // Asks only if there is something to lose; null means that no question is needed.
    mayLeave: () =>
      written() || shots.length
        ? confirmDlg('Закрыть без отправки?', 'Описание и скриншоты не сохранятся.', 'Закрыть', true).then((agreed) => !!agreed)
        : null,
    foot,
    body: html`
      ${hero('flag', 'red', 'Расскажите, что пошло не так: что вы делали и что произошло. Скриншоты помогут нам быстрее найти и исправить ошибку.')}
      ${field('text', 'Описание ошибки', { lines: true, max: LENGTHS.bug })}
      <div class="set-shots"></div>
      <p class="note">До 6 изображений. Ответ придёт в чат от бота Vantiro.</p>`,
  });
  const strip = $('.set-shots', body)!;

  const draw = () =>
    fill(
      strip,
      html`
        ${shots.map(
          ({ address }, i) => html`
            <span class="set-shot">
              <img src="${address}" alt="Скриншот ${i + 1}">
              <button type="button" class="icon-btn fill" data-act="remove" data-id="${i}" aria-label="Убрать скриншот ${i + 1}">${icon('close', 16)}</button>
            </span>`,
        )}
        ${shots.length < MOST_OF.shots && html`<button type="button" class="set-shot" data-act="add">${icon('image')}Скриншот</button>`}`,
    );

  onActs(strip, {
    async add() {
      const files = await pickFiles('image/*', true);
      // The sheet may have been closed while the file picker was open. Its abort listener has then
      // already run, and object URLs made now would never be revoked.
      if (signal.aborted) return;
      // Takes only as many files as still fit: with a limit of 6 and 4 shots present, the first 2
      // are added.
      for (const file of files.slice(0, MOST_OF.shots - shots.length)) shots.push({ file, address: URL.createObjectURL(file) });
      draw();
    },
    // The id is a position in `shots`, so the strip must be redrawn after each removal to renumber
    // the buttons.
    remove({ dataset }) {
      for (const { address } of shots.splice(Number(dataset.id), 1)) URL.revokeObjectURL(address);
      draw();
    },
  });
  signal.addEventListener('abort', () => {
    for (const { address } of shots) URL.revokeObjectURL(address);
  });

  foot.onclick = () => {
    const text = written();
    // The text is already trimmed, so spaces at its ends don't count towards the 10 characters.
    if (text.length < 10) return toast('Опишите проблему чуть подробнее');
    return void busy(foot, async () => {
      const images: string[] = [];
      // A copy, because shots can still be added or removed during the uploads. The loop and the
      // list given to resend must describe the same pictures.
      const sent = [...shots];
      for (const { file } of sent) {
        const { url } = await upload(await shrinkPicture(file, 1600, 0.85), 'bug.jpg', undefined, signal);
        images.push(url);
      }
      const report = { text, images, app_version: APP_VER, device: navigator.userAgent.slice(0, 200) };
      // A second try uploads the pictures again, so `images` can differ. The text and the preview
      // addresses stay the same as long as the user changes nothing, so they are what identifies
      // the report.
      await resend([text, sent.map(({ address }) => address)], (key) => api.post('/api/bugs', { ...report, key }));
      close();
      toast('Спасибо! Мы разберёмся 🛠');
    });
  };
  draw();
}
