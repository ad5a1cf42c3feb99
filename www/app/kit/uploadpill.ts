/*
 * Shows one pill for the uploads that the open conversation doesn't show itself. A change in the
 * list restarts a timer, updates the warning about lost work and paints; progress only paints.
 * Each paint reads the list afresh and builds, updates or removes the single pill element. The
 * buttons read the list again when clicked, as it may have changed since the last paint.
 */
import { plural, quoted } from '#common/format';
import { perFrame } from '#core/async';
import { bus } from '#core/bus';
import { cancelUpload, percent, type UploadJob, uploadJobs, uploadLabel } from '#core/net/uploadjobs';
import { state } from '#core/state';
import { $, fill, h, html } from './html';
import { icon } from './icons';
import { wouldLose } from './loss';
import { appRoot } from './overlays';
import { actionSheet } from './sheet';

/**
 * The circumference of the ring, whose radius is 15: about 94.2.
 */
const AROUND = 2 * Math.PI * 15;

/** Uploads outside the open conversation, which shows its own. */
const away = (): UploadJob[] => [...uploadJobs.values()].filter((job) => job.chatId !== state.openChat && !job.secret);

/** The progress of all uploads together. A file of unknown size counts as one byte. */
function fraction(list: Pick<UploadJob, 'p' | 'total'>[]): number {
  const sum = (of: (job: Pick<UploadJob, 'p' | 'total'>) => number) => list.reduce((all, job) => all + of(job), 0);
  // Weighted by size: 100 bytes half sent and 300 not begun give 50 / 400 = 0.125. An empty list
  // would give NaN, so `paint` returns before it gets here.
  return sum((job) => job.p * (job.total || 1)) / sum((job) => job.total || 1);
}

let pill: HTMLElement | null = null;

function build(): HTMLElement {
  const el = h(html`
    <div class="upload-pill">
      <button class="grow" title="Открыть чат">
        <span class="upload-ring">
          <svg class="ring" width="36" height="36"><circle cx="18" cy="18" r="15"/><circle cx="18" cy="18" r="15" stroke-dasharray="${AROUND}"/></svg>
          ${icon('arrowUp', 16)}
        </span>
        <span class="grow"><b class="name"></b><small class="name"></small></span>
      </button>
      <button class="icon-btn" title="Отменить" aria-label="Отменить">${icon('close', 16)}</button>
    </div>`);
  $('button.grow', el)!.onclick = () => {
    const [first] = away();
    if (first) bus.emit('open:chat', first.chatId);
  };
  $('.icon-btn', el)!.onclick = () => void stop();
  return el;
}

/**
 * Cancels a single upload at once, and asks which one when there are several.
 */
async function stop(): Promise<void> {
  const list = away();
  // The only upload left belongs to the chat that was just opened.
  if (!list.length) return;
  if (list.length === 1) return cancelUpload(list[0].temp);
  const picked = await actionSheet<number>(
    [
      ...list.map((job) => ({ label: job.name, sub: uploadLabel(job), icon: 'close' as const, value: job.temp })),
      { label: 'Отменить все', icon: 'trash', value: 0, danger: true },
    ],
    'Отменить отправку',
  );
  // 0 stands for all, so it is compared strictly: any other falsy result cancels nothing. Uploads
  // begun while the sheet was open aren't in `list` and go on.
  if (picked === 0) for (const job of list) cancelUpload(job.temp);
  else if (picked) cancelUpload(picked);
}

const paint = perFrame(() => {
  const list = away();
  if (!list.length) {
    pill?.remove();
    pill = null;
    appRoot().classList.remove('has-uploads');
    return;
  }
  if (!pill) appRoot().append((pill = build()));
  appRoot().classList.add('has-uploads');
  const done = fraction(list);
  // The title is that of the first upload's chat, the one that a click opens. A hidden chat isn't
  // named.
  const chat = state.chats.get(list[0].chatId);
  fill(
    $('b', pill)!,
    html`${list.length === 1 ? `Отправка ${quoted(list[0].name)}` : `Отправка ${plural(list.length, 'файла', 'файлов', 'файлов')}`}`,
  );
  const named = chat && !chat.hidden && html`<bdi>${chat.title}</bdi>`;
  fill($('small', pill)!, html`${named}${named && done > 0 && ' · '}${done > 0 && percent(done)}`);
  // The offset hides the part not yet sent: at 0.25, about 70.7 of 94.2.
  $('circle + circle', pill)!.style.strokeDashoffset = String(AROUND * (1 - done));
});

/** Which uploads are shown depends on the open conversation, so the pill is redrawn every second. */
let watching: ReturnType<typeof setInterval> | undefined;

export function watchUploads(): void {
  // Without this, each change of the list would leave another timer running.
  clearInterval(watching);
  if (uploadJobs.size) watching = setInterval(paint, 1000);
  wouldLose(
    uploadJobs,
    [...uploadJobs.values()].some(({ kept }) => !kept),
  );
  paint();
}
bus.on('uploads:changed', watchUploads);
bus.on('upload:progress', paint);
