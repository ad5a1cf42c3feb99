import { hero } from '#components/hero';
import { api } from '#core/api';
import { upload } from '#core/upload';
import { APP_VER } from '#core/version';
import { busy, onActs } from '#kit/actions';
import { pickFiles, shrinkPicture } from '#kit/files';
import { field } from '#kit/form';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import './settings.css';

const MOST_SHOTS = 6;

/** Tells the makers of what went wrong. */
export function bugReport(): void {
  const foot = h(html`<button type="button" class="btn primary wide">${icon('send', 20)}Отправить</button>`);
  const { body, close, signal } = sheet({
    title: 'Нашли баг?',
    full: true,
    foot,
    body: html`
      ${hero('flag', 'red', 'Расскажите, что пошло не так: что вы делали и что произошло. Скриншоты помогут нам быстрее найти и исправить ошибку.')}
      ${field('text', 'Описание ошибки', { lines: true, max: 4000 })}
      <div class="set-shots"></div>
      <p class="note">До 6 изображений. Ответ придёт в чат от бота Vantiro.</p>`,
  });
  const shots: { file: File; address: string }[] = [];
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
        ${shots.length < MOST_SHOTS && html`<button type="button" class="set-shot" data-act="add">${icon('image')}Скриншот</button>`}`,
    );

  onActs(strip, {
    async add() {
      const files = await pickFiles('image/*', true);
      if (signal.aborted) return;
      for (const file of files.slice(0, MOST_SHOTS - shots.length)) shots.push({ file, address: URL.createObjectURL(file) });
      draw();
    },
    remove({ dataset }) {
      for (const { address } of shots.splice(Number(dataset.id), 1)) URL.revokeObjectURL(address);
      draw();
    },
  });
  signal.addEventListener('abort', () => {
    for (const { address } of shots) URL.revokeObjectURL(address);
  });

  foot.onclick = () => {
    const text = $<HTMLTextAreaElement>('textarea', body)!.value.trim();
    if (text.length < 10) return toast('Опишите проблему чуть подробнее');
    return void busy(foot, async () => {
      const images: string[] = [];
      for (const { file } of shots) {
        const { url } = await upload(await shrinkPicture(file, 1600, 0.85), 'bug.jpg', undefined, signal);
        images.push(url);
      }
      await api.post('/api/bugs', { text, images, app_version: APP_VER, device: navigator.userAgent.slice(0, 200) });
      close();
      toast('Спасибо! Мы разберёмся 🛠');
    });
  };
  draw();
}
