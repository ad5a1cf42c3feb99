/*
 * Lets the user pick a part of a video, play it and save it as a new file. The `Selection` holds
 * the chosen times, and this code keeps the video in step with it: moving an end seeks, and
 * playing runs from the start to the end of the selection. Pressing "done" hands the times to
 * `trimVideo`, while a cover shows the progress and blocks the buttons. The panel's closing
 * resolves the promise, with null unless trimming has succeeded.
 */
import { ignore } from '#core/async';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openPanel } from '#kit/panel';
import { toast } from '#kit/toast';
import { trimVideo } from '#media/video/trim';
import { drawFrames } from './frames';
import { Selection, selectionHtml } from './selection';
import './editors.css';

const trimmerHtml = (address: string) => html`
  <div class="cut" data-theme="dark" aria-label="Обрезка видео">
    <header class="cut-head">
      <button class="btn small ghost" data-act="cancel">Отмена</button><h2>Обрезка видео</h2><button class="btn small primary" data-act="done">Готово</button>
    </header>
    <div class="cut-stage">
      <video src="${address}#t=0.001" preload="auto" playsinline data-act="play"></video>
      <button class="m-play" data-act="play" aria-label="Воспроизвести">${icon('play', 40)}</button>
    </div>
    <footer class="cut-foot">
      ${selectionHtml}
      <p>Потяните края, чтобы выбрать нужный кусок. Сохранение займёт столько же времени, сколько длится кусок.</p>
    </footer>
    <div class="cut-busy" role="status" hidden><i class="spin"></i><b>0%</b><span>Обрезаем видео…</span><div class="progress"></div></div>
  </div>`;

/** Lets the user trim a video. Resolves with null when it stays unchanged. */
export function editVideo(file: File): Promise<File | null> {
  return new Promise((resolve) => {
    const address = URL.createObjectURL(file);
    const layer = h(trimmerHtml(address));
    const video = $<HTMLVideoElement>('video', layer)!;
    const waiting = $('.cut-busy', layer)!;
    let answer: File | null = null;
    const { close, signal } = openPanel(layer, {
      whole: true,
      leave: 250,
      onClose() {
        video.pause();
        resolve(answer);
      },
      onGone() {
        // Taking away the source and loading again makes the element drop the file. The address
        // can only be given up after that.
        video.removeAttribute('src');
        video.load();
        URL.revokeObjectURL(address);
      },
    });

    /** Seeking is slower than a finger: only the newest position counts. */
    let wanted = 0;
    // Called while a seek is under way, this only notes the time; the `seeked` listener below
    // catches up with it.
    const goTo = (time: number) => {
      wanted = time;
      if (!video.seeking) video.currentTime = time;
      selection.show(time);
    };
    // The small tolerance allows for a video that stops slightly beside the wanted time. While it
    // plays, it moves on by itself and must not be pulled back.
    video.addEventListener('seeked', () => Math.abs(video.currentTime - wanted) > 0.01 && video.paused && goTo(wanted), { signal });

    const selection = new Selection(layer, {
      onMove(time) {
        video.pause();
        goTo(time);
      },
      // After an end is released, the video returns to the start of the selection, ready to be
      // played.
      onLeave: () => goTo(selection.from),
      onPress: goTo,
      signal,
    });
    const refuse = () => {
      toast('Браузер не может открыть это видео. Его можно отправить без обрезки', 5000);
      close();
    };
    video.addEventListener('error', refuse, { signal });
    video.addEventListener(
      'loadedmetadata',
      () => {
        // Some browsers can play the sound of a video but not its picture.
        if (!video.videoWidth) return refuse();
        // Without a finite length the ends can't be placed. The track stays hidden and
        // `selection.to` stays 0, which `trim` checks.
        if (!Number.isFinite(video.duration)) return;
        selection.begin(video.duration);
        // The frames are only decoration, so trimming goes on without them if they fail.
        drawFrames($('.frames', layer)!, file, signal).catch(ignore);
      },
      { signal },
    );

    // Runs once per animation frame while the video plays and ends by itself on a pause. The next
    // `play` event starts it again.
    const follow = () => {
      if (video.paused) return;
      // Slightly before the end: a video that has ended can't simply go on.
      if (video.currentTime >= Math.min(selection.to, video.duration - 0.05)) {
        video.pause();
        goTo(selection.from);
      } else {
        selection.show(video.currentTime);
        requestAnimationFrame(follow);
      }
    };
    const play = () => {
      if (!video.paused) return video.pause();
      const { currentTime } = video;
      // Outside the selection, or so near its end that it would stop at once, playing begins at
      // the start.
      if (currentTime < selection.from || currentTime >= selection.to - 0.05) goTo(selection.from);
      video.play().catch(ignore);
    };
    const showState = () => {
      const button = $('.m-play', layer)!;
      button.classList.toggle('playing', !video.paused);
      button.ariaLabel = video.paused ? 'Воспроизвести' : 'Пауза';
    };
    for (const event of ['play', 'pause']) video.addEventListener(event, showState, { signal });
    video.addEventListener('play', follow, { signal });

    const trim = async () => {
      if (!selection.to) return;
      // The whole video is selected, so the panel closes with null and the caller keeps the
      // original file.
      if (selection.whole) return close();
      video.pause();
      waiting.hidden = false;
      try {
        // The signal stops the work if the panel is closed in the meantime.
        answer = await trimVideo(file, selection.from, selection.to, showDone, signal);
        close();
      } catch (error) {
        // After an abort the user has already left, so there is nothing to report. Other errors
        // are shown and the panel stays open for another try.
        if (!signal.aborted) toast((error as Error).message);
      } finally {
        waiting.hidden = true;
      }
    };
    const showDone = (part: number) => {
      $('.progress', waiting)!.style.setProperty('--p', String(part));
      $('b', waiting)!.textContent = `${Math.round(part * 100)}%`;
    };
    // The cover doubles as the state: while it is visible, cancelling, playing and a second "done"
    // are ignored.
    const unlessBusy = (run: () => unknown) => () => void (waiting.hidden && run());
    onActs(layer, { cancel: unlessBusy(close), play: unlessBusy(play), done: unlessBusy(trim) }, { signal });
  });
}
