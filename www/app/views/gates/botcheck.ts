/*
 * Asks the service whether the user must pass a test, and if so shows its puzzle in a sheet. The
 * user marks items and confirms; a right answer closes the sheet, a wrong one may bring the next
 * puzzle into the same sheet. The module-wide flag spans the request and the sheet.
 */
import type { BotCheck, Puzzle } from '#common/records/gates';
import { ApiError, api } from '#core/api';
import { sleep } from '#core/async';
import { busy, onActs } from '#kit/actions';
import { each, fill, h, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import './gates.css';

/** Faster answers (ms) would look like a program's to the service. */
const SHORTEST = 1300;

/**
 * Set before the request, so a second call during the wait returns at once. It is cleared when no
 * test is needed, when the request fails, or in onClose.
 */
let open = false;

/** Shows the test for bots until it is passed. While it is open, further calls do nothing. */
export async function showBotcheck(): Promise<void> {
  if (open) return;
  open = true;
  const check = await api.get<BotCheck>('/api/botcheck').catch(() => null);
  if (check?.required) ask(check);
  else open = false;
}

function ask(first: Puzzle): void {
  const body = h(html`
    <div>
      <div class="check-head"><span>🛡️</span><p>Vantiro заметил слишком быструю или однотипную активность. Подтвердите, что вы человек.</p><b aria-live="polite"></b></div>
      <div class="check-picks"></div>
    </div>`);
  const done = h<HTMLButtonElement>(html`<button type="button" class="btn primary wide" disabled>Подтвердить</button>`);
  const [task, items] = [body.querySelector('b')!, body.querySelector('.check-picks')!];
  let picks: number[] = [];
  let drawnAt = 0;

  const draw = (puzzle: Puzzle) => {
    picks = [];
    drawnAt = performance.now();
    task.textContent = puzzle.prompt;
    fill(
      items,
      html`${each(puzzle.items, (item, at) => html`<button type="button" data-act="pick" data-id="${at}" aria-pressed="false">${item}</button>`)}`,
    );
    done.disabled = true;
  };
  const { close } = sheet({
    title: 'Проверка',
    body,
    foot: done,
    onClose() {
      open = false;
    },
  });

  onActs(body, {
    pick(button) {
      const at = Number(button.dataset.id);
      const on = !picks.includes(at);
      haptic(6);
      // Holds indexes in the order of the clicks: 2, 1, 0 and 1 again leave [2, 0].
      picks = on ? [...picks, at] : picks.filter((other) => other !== at);
      button.ariaPressed = String(on);
      done.disabled = !picks.length;
    },
  });
  done.onclick = async () => {
    let next: Puzzle | undefined;
    await busy(done, async () => {
      // Waits out the rest of the minimum since the puzzle was drawn: an answer after 400 ms is
      // held for 900 more.
      await sleep(drawnAt + SHORTEST - performance.now());
      try {
        await api.post('/api/botcheck', { picks });
        toast('Спасибо! Можно продолжать');
        close();
      } catch (error) {
        toast((error as Error).message || 'Неверно, попробуйте ещё раз');
        next = error instanceof ApiError ? (error.data?.next as Puzzle | undefined) : undefined;
      }
    });
    // Drawn only after busy has ended, so that draw has the last word on the disabled state of the
    // button.
    if (next) draw(next);
  };
  draw(first);
}
