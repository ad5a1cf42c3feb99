import type { AppRelease } from '#common/records/releases';
import { type Gate, openGate } from '#kit/gate';
import { $, fill, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { appCard } from './card';
import { install } from './install';

/** The open screen, and the release that it demands. */
let up: { code: number; gate: Gate } | undefined;

/** Covers the application until the new release is installed, which restarts it. */
export function demandUpdate(release: AppRelease): void {
  // The download may be running: opening the screen again would lose its progress.
  if (up?.code === release.version_code) return;
  up?.gate.close();
  const el = h(html`
    <section aria-label="Обязательное обновление">
      <div class="update-must">
        ${appCard(release)}
        <p>Это обязательное обновление. Чтобы продолжить пользоваться Vantiro, установите новую версию.</p>
        <div class="update-progress" role="progressbar" aria-label="Загрузка" aria-valuemin="0" aria-valuemax="100" hidden></div>
        <p class="hint error" role="alert"></p>
        <button type="button" class="btn primary wide">${icon('download', 20)}Обновить</button>
      </div>
    </section>`);
  const [bar, fault, button] = [$('.update-progress', el)!, $('.hint', el)!, $<HTMLButtonElement>('.btn', el)!];

  const show = (percent: number) => {
    const failed = percent < 0;
    const loading = !failed && percent < 100;
    // Toasts lie beneath this screen, so the error shows in it.
    fault.textContent = failed ? 'Не удалось скачать обновление' : '';
    bar.hidden = failed;
    bar.ariaValueNow = String(percent);
    bar.style.setProperty('--p', String(percent / 100));
    button.disabled = loading;
    fill(button, loading ? html`Загрузка… ${percent}%` : html`${icon('download', 20)}${failed ? 'Повторить' : 'Установить'}`);
    // The button lost the focus while it was disabled.
    if (!loading && document.activeElement === document.body) button.focus();
  };
  button.addEventListener('click', () => install(release, show));
  up = { code: release.version_code, gate: openGate(el, { level: 'update', hides: true, field: button }) };
}
