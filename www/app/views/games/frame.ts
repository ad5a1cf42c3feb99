/*
 * Shows a game's web page in a sandboxed iframe under a header with its title and host. openGame
 * first has addressOf check the link, then builds the layer and hands it to openPanel, whose close
 * function serves both the button and the frame's expelled event.
 */
import { isForeign } from '#core/net/foreign';
import { SERVER } from '#core/net/servers';
import { forgetVisited } from '#kit/backgesture';
import { h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { openPanel } from '#kit/panel';
import { toast } from '#kit/toast';
import './games.css';

/**
 * Relative links resolve against SERVER. Other schemes, such as javascript:, give null, and
 * canParse keeps a malformed link from throwing.
 */
const addressOf = (url: string): URL | null => {
  const base = new URL(SERVER, location.href);
  const address = URL.canParse(url, base) ? new URL(url, base) : null;
  return address && /^https?:$/.test(address.protocol) ? address : null;
};

/** Opens the page of a game over the whole window. The application and the game exchange no data. */
export function openGame(url: string, title = 'Игра'): void {
  const address = addressOf(url);
  if (!address) return void toast('Некорректная ссылка на игру');
  // Only a foreign address gets allow-same-origin: a page of our own origin that has it together
  // with allow-scripts could lift its own sandbox.
  const layer = h(html`
    <div class="game-frame">
      <header><button class="icon-btn" aria-label="Закрыть игру">${icon('close')}</button><span class="grow"><b>${title}</b><small>${address.host}</small></span></header>
      <iframe src="${address.href}" title="${title}" referrerpolicy="no-referrer" allow="autoplay; fullscreen; gamepad; accelerometer; gyroscope"
        sandbox="allow-scripts allow-forms allow-pointer-lock allow-popups${isForeign(address.href) && ' allow-same-origin'}"></iframe>
    </div>`);
  const { close, signal } = openPanel(layer, { leave: 250 });
  forgetVisited(signal);
  layer.ariaLabel = title;
  layer.querySelector('button')!.addEventListener('click', close);
  layer.querySelector('iframe')!.addEventListener('expelled', close);
}
