import { fsize } from '#common/format';
import type { Message } from '#common/types';
import { percent, type UploadJob, uploadLabel } from '#core/net/uploadjobs';
import { $, $$, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

/** The circumference of the ring, in the units of its `viewBox`. */
const AROUND = 150.8;

/** `sent_url` is set once the file has arrived: the row may still wait for its message to go out. */
export const isUploading = ({ pending, sent_url }: Message): boolean => !!pending && !sent_url;

/** Covers a picture, video or album that is being uploaded. */
export const uploadCover = (): Html => html`<div class="m-upload">
  <button data-act="cancel" aria-label="Отменить отправку" title="Отменить отправку">
    <svg class="ring" width="54" height="54" viewBox="0 0 54 54" aria-hidden="true">
      <circle cx="27" cy="27" r="24"/><circle cx="27" cy="27" r="24" stroke-dasharray="${AROUND}" stroke-dashoffset="${AROUND}"/>
    </svg>
    ${icon('close', 22)}
  </button>
  <span><span data-percent></span><br><span data-bytes></span></span>
</div>`;

export function paintProgress(row: HTMLElement, job: UploadJob): void {
  const { p: fraction } = job;
  $('.m-upload circle + circle', row)?.setAttribute('stroke-dashoffset', String(AROUND * (1 - fraction)));
  $('.progress', row)?.style.setProperty('--p', String(fraction));
  // While a video is being compressed the upload hasn't started, and there is no percentage to show.
  for (const line of $$('[data-percent]', row)) line.textContent = fraction ? percent(fraction) : '';
  for (const line of $$('[data-bytes]', row)) line.textContent = job.total && job.loaded ? fsize(job.loaded) : '';
  for (const line of $$('[data-status]', row)) line.textContent = `Загрузка… ${uploadLabel(job)}`;
}
