import { levelOf } from '../voice/level';
import { soundGraph } from '../voice/sounds';
import type { GroupCall } from './call';

/** How often the volume is measured, in ms. */
const EVERY = 300;
/** The longest pause between two words, in ms: the user counts as speaking until then. */
const PAUSE = 450;
/** Volumes above these count as speech. */
const OWN = 0.035;
const THEIRS = 0.04;

/** Marks participants who speak. With a media server, that information comes from it. */
export function followSpeakers(call: GroupCall): void {
  const { peers, devices, players, signal } = call;
  const levels = new WeakMap<MediaStreamTrack, () => number>();
  /** Participants whose own client reports that they speak, for when their sound can't be measured. */
  const said = new Set<number>();
  let quietSince = 0;
  let lowered = false;

  const loudness = (track: MediaStreamTrack | null | undefined): number | undefined => {
    if (!track || soundGraph().state !== 'running') return undefined;
    const level = levels.get(track) ?? levelOf(track);
    levels.set(track, level);
    return level();
  };
  const measureOwn = () => {
    if ((loudness(devices.mic) ?? 0) > OWN) {
      quietSince = 0;
      call.speak(true);
    } else if (call.selfSpeaking) {
      quietSince ||= Date.now();
      if (Date.now() - quietSince > PAUSE) call.speak(false);
    }
  };
  const measureOthers = () => {
    let turned = false;
    for (const [id, peer] of peers) {
      const heard = loudness(peer.tracks.get('mic'));
      const speaking = !peer.muted && (heard === undefined ? said.has(id) : heard > THEIRS);
      turned ||= speaking !== peer.speaking;
      peer.speaking = speaking;
    }
    if (turned) call.redraw();
  };

  call.hear('gcall:speak', ({ user_id, on }) => void (on ? said.add(user_id) : said.delete(user_id)));
  const timer = setInterval(() => {
    if (call.transport && !call.transport.served) {
      if (!call.viewer) measureOwn();
      measureOthers();
    }
    const lowers = [...peers.values()].some(({ prio, speaking }) => prio && speaking);
    if (lowers !== lowered) players.apply();
    lowered = lowers;
  }, EVERY);
  signal.addEventListener('abort', () => clearInterval(timer));
}
