import { fsize } from '#core/format';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, ending } from './frame';

export const file: Body = (frame) => {
  const { message, sender, head } = frame;
  const { name = 'Файл', size = 0, scan, virus, warn } = message.media ?? {};
  const title = html`<span class="name">${name}</span>`;
  const card = message.pending
    ? html`<div class="m-card"><button class="m-play" data-act="cancel" aria-label="Отменить отправку" title="Отменить отправку"><span class="spin"></span>${icon('close', 18)}</button><span class="grow">${title}<span data-status>Загрузка… 0%</span><span class="progress"></span></span></div>`
    : html`<button class="m-card ${virus ? 'virus' : warn && 'risk'}" data-act="file"><span class="m-play">${icon('download', 22)}</span><span class="grow">${title}${fsize(size)}${scan === 'clean' && ' · ✓ проверен'}</span></button>`;
  const alert = virus ? `🦠 Найден вирус: ${virus}. Не открывайте файл.` : warn && `⚠️ ${warn}`;
  return { content: html`${sender}${head}${card}${alert && html`<span class="m-warn">${alert}</span>`}${ending(frame)}` };
};
