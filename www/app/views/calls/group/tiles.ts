/*
 * Turns the state of a group call into the HTML of its participant grid, then connects the
 * pictures. Each `html()` call builds a fresh list of tiles from the call, puts back the tiles of
 * people who have just left, and remembers the result as the basis for the next comparison. `play`
 * needs markup that is already drawn, because it finds the tiles in it by their `data-id`.
 */
import type { MediaState } from '#common/records/calls';
import type { User } from '#common/types';
import { seal } from '#core/account/seal';
import { after } from '#core/async';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { $, $$, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { film } from '../film';
import type { GroupCall } from './call';

/** One tile of the grid. */
interface Tile extends MediaState {
  user: User;
  name: string;
  speaking: boolean;
  connecting?: boolean;
  /** The user's own camera is mirrored. */
  mirror?: boolean;
  /** The participant has left, and the tile fades. */
  gone?: boolean;
}

const FADES = 300;

/**
 * The user's own tile comes first, and is left out for a viewer. `gone` is not set here: only
 * `Tiles.next` knows who was there before.
 */
function tilesOf(call: GroupCall): Tile[] {
  const { peers, devices, mode, viewer, isHost, hostId, muted, deaf, selfSpeaking } = call;
  const tiles: Tile[] = [];
  const { sharing, cameraOn, facing } = devices;
  if (!viewer && state.me) {
    const name = isHost ? 'Вы · ведущий' : 'Вы';
    // A shared screen counts as video, so the tile has a picture even while the camera is off.
    const media = { video: sharing || cameraOn, screen: sharing, muted, deaf };
    tiles.push({ ...media, user: state.me, name, speaking: selfSpeaking, mirror: !sharing && facing === 'user' });
  }
  for (const { user, screen, muted, deaf, speaking, connecting, viewer, ...peer } of peers.values()) {
    // A stream may have thousands of viewers: only people who send something get a tile.
    if (viewer) continue;
    // While the application is locked, names and avatars are hidden.
    const face = seal.on ? { id: user.id, name: 'Участник' } : user;
    const name = mode === 'stream' && user.id === hostId ? `${face.name} · ведущий` : face.name;
    // A picture that this device doesn't take counts as none, and then the screen mark goes too.
    const video = peer.video && call.takes(user.id, 'picture');
    tiles.push({ user: face, name, video, screen: screen && video, muted, deaf, speaking, connecting });
  }
  return tiles;
}

function draw(tile: Tile, room: boolean, count: number): Html {
  const { user, name, video, screen, muted, deaf, speaking, connecting, mirror, gone } = tile;
  // In a room only a shared screen counts as a picture, so a tile with just a camera gets
  // `novideo` there.
  const marks = { novideo: room ? !screen : !video, screen, speaking, mirror, gone, connecting: connecting && !room };
  const classes = Object.entries(marks).flatMap(([mark, on]) => (on ? [mark] : []));
  const said = [name, deaf && 'не слышит', muted && 'микрофон выключен', screen && 'показывает экран'].filter(Boolean).join(', ');
  // Outside a room, 6 tiles get avatars of 84 and 7 tiles get 64.
  const size = room ? 72 : count > 6 ? 64 : 84;
  return html`
    <div class="call-tile g${(user.color ?? 0) & 7} ${classes.join(' ')}" data-id="${user.id}" role="group" aria-label="${said}">
      ${film()}
      ${avatar({ ...user, frame: null, avatar_video: null }, size)}
      ${screen && html`<span class="tag air">В ЭФИРЕ</span><button class="icon-btn" data-whole title="На весь экран" aria-label="На весь экран">${icon('expand', 20)}</button>`}
      ${marks.connecting && html`<span class="call-wait"><i class="spin"></i>Соединение…</span>`}
      <span class="call-says" role="img" aria-label="Говорит">${icon('speaker', 16)}</span>
      <span class="call-name">${deaf && icon('headphonesOff', 16)}${muted && icon('micOff', 16)}<span class="name">${name}</span></span>
    </div>`;
}

/** The grid of participants. */
export class Tiles {
  private shown: Tile[] = [];

  constructor(private readonly call: GroupCall) {}

  /** The current tiles, and for a moment those of people who have just left, at their old places. */
  private next(): Tile[] {
    const now = tilesOf(this.call);
    // Ascending order makes the old indexes fit. If A and B leave [A, B, C], the new list is [C];
    // A goes in at 0, B at 1, and the order is A, B, C again. Whoever returns during the fade has
    // a new tile, and the old one is dropped.
    this.shown.forEach((tile, at) => {
      if (now.some(({ user }) => user.id === tile.user.id)) return;
      if (!tile.gone)
        after(
          FADES,
          () => {
            // Must come before the redraw, or `next` would put the tile back. Comparing objects
            // instead of ids spares the new tile of someone who has returned.
            this.shown = this.shown.filter((other) => other !== tile);
            this.call.redraw();
          },
          this.call.signal,
        );
      tile.gone = true;
      now.splice(at, 0, tile);
    });
    this.shown = now;
    return now;
  }

  html(): Html {
    const tiles = this.next();
    const room = this.call.mode === 'room';
    // Fading tiles count too. The result stays within 1 to 9: no tiles give 1, and 12 give 9.
    const count = Math.min(9, Math.max(1, tiles.length));
    const stage = tiles.some(({ screen }) => screen);
    return html`
      <div class="call-grid ${room && 'room'} ${stage && 'stage'}" data-n="${count}">${tiles.map((tile) => draw(tile, room, count))}</div>`;
  }

  /** Connects the tiles' `<video>` elements, after the markup was drawn. */
  play(root: HTMLElement): void {
    const { peers, devices } = this.call;
    for (const tile of $$('.call-tile', root)) {
      const video = $<HTMLVideoElement>('video', tile)!;
      // The user's own tile has no peer and shows the preview. A fading tile may have none either,
      // hence the check for `gone`.
      const peer = peers.get(Number(tile.dataset.id));
      if (peer) peer.show(video);
      else if (!tile.classList.contains('gone')) video.srcObject ??= devices.preview;
    }
  }
}
