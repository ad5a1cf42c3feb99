/*
 * Adapts a `livekit-client` room to `MediaRoom`: the room's events become calls on `RoomEvents`,
 * and slots are translated to track sources and back. A participant's identity is the user's id as
 * text. What the user sends changes in steps that `next` runs one after another, so a publish and
 * a mute can't overlap; the steps share `published` and the wanted microphone state `on`.
 */
import { LocalAudioTrack, type LocalTrackPublication, type Participant, Room, RoomEvent, setLogLevel, Track } from 'livekit-client';
import type { User } from '#common/types';
import { parseJson } from '#core/api';
import { ignore } from '#core/async';
import type { Slot } from './connection';
import type { MediaRoom, RoomEvents } from './mediaroom';

const idOf = ({ identity }: Participant): number => Number(identity);

function userOf(participant: Participant): User {
  const { avatar, color } = (parseJson(participant.metadata ?? '') ?? {}) as Partial<User>;
  return { id: idOf(participant), name: participant.name || '…', avatar, color };
}

const slotOf = (source: Track.Source, kind: Track.Kind): Slot =>
  kind === Track.Kind.Video ? 'picture' : source === Track.Source.ScreenShareAudio ? 'sound' : 'mic';

const sourceOf = (slot: Slot, shared: boolean): Track.Source =>
  slot === 'mic'
    ? Track.Source.Microphone
    : slot === 'sound'
      ? Track.Source.ScreenShareAudio
      : shared
        ? Track.Source.ScreenShare
        : Track.Source.Camera;

setLogLevel('error');

export function openRoom(events: RoomEvents): MediaRoom {
  const room = new Room({ adaptiveStream: true, dynacast: true, stopLocalTrackOnUnpublish: false });
  const published = new Map<Slot, LocalTrackPublication>();
  let on = true;
  let steps: Promise<unknown> = Promise.resolve();

  room
    .on(RoomEvent.ParticipantConnected, (participant) => events.came(userOf(participant)))
    .on(RoomEvent.ParticipantDisconnected, (participant) => events.left(idOf(participant)))
    .on(RoomEvent.TrackSubscribed, (track, { source, isMuted }, participant) => {
      // The person is reported again before the track, so `came` has to accept repetitions.
      events.came(userOf(participant));
      const shared = source === Track.Source.ScreenShare;
      events.onTrack(idOf(participant), slotOf(source, track.kind), track.mediaStreamTrack, shared, (video) => track.attach(video));
      // Mute events only tell of changes, so the state at arrival is passed on here.
      if (source === Track.Source.Microphone) events.muted(idOf(participant), isMuted);
    })
    .on(RoomEvent.TrackUnsubscribed, (track, { source }, participant) => {
      track.detach();
      events.gone(idOf(participant), slotOf(source, track.kind), track.mediaStreamTrack);
    })
    .on(RoomEvent.TrackMuted, ({ source }, who) => source === Track.Source.Microphone && events.muted(idOf(who), true))
    .on(RoomEvent.TrackUnmuted, ({ source }, who) => source === Track.Source.Microphone && events.muted(idOf(who), false))
    .on(RoomEvent.ActiveSpeakersChanged, (speakers) => events.speaking(speakers.map(idOf)))
    .on(RoomEvent.LocalTrackUnpublished, (gone) => {
      // Forgetting the publication lets `send` publish the same track again instead of returning
      // early.
      for (const [slot, publication] of published) if (publication === gone) published.delete(slot);
    })
    .on(RoomEvent.ParticipantPermissionsChanged, (_, { isLocal }) => isLocal && events.allowed())
    .on(RoomEvent.Disconnected, () => events.lost());

  const mute = async () => {
    const track = published.get('mic')?.track;
    // `isMuted === on` means that the two disagree: a muted track with `on` true is unmuted, an
    // open one with `on` false is muted.
    if (track && track.isMuted === on) await (on ? track.unmute() : track.mute());
  };
  const next = (step: () => Promise<void>): Promise<void> => {
    const done = steps.then(step);
    // The queue swallows a failure so that later steps still run, while the caller gets it through
    // `done`.
    steps = done.catch(ignore);
    return done;
  };

  return {
    async connect(url, token) {
      await room.connect(url, token);
      for (const participant of room.remoteParticipants.values()) events.came(userOf(participant));
    },
    send: (slot, track, shared) =>
      next(async () => {
        const before = published.get(slot);
        const source = sourceOf(slot, shared);
        if (track && before?.track?.mediaStreamTrack === track && before.source === source) return;
        // With the same source the publication stays and only its track is exchanged. Going from
        // camera to screen changes the source and takes the branch below.
        if (before?.track && track && before.source === source) await before.track.replaceTrack(track, true);
        else {
          // `false` keeps the old track running: this code only stops sending it.
          if (before?.track) await room.localParticipant.unpublishTrack(before.track, false);
          published.delete(slot);
          // `livekit-client` would unmute the microphone while publishing it, so the track is muted first.
          const sent = track && slot === 'mic' ? new LocalAudioTrack(track, undefined, true) : track;
          if (!on && sent instanceof LocalAudioTrack) await sent.mute();
          if (sent) published.set(slot, await room.localParticipant.publishTrack(sent, { source }));
        }
        if (slot === 'mic') await mute();
      }),
    setMic(open) {
      // Set at once, so that a step already waiting in the queue reads the new value.
      on = open;
      next(mute).catch(ignore);
    },
    close() {
      // Without listeners, the user's own leaving isn't reported as `lost`.
      room.removeAllListeners();
      void room.disconnect(false);
    },
  };
}
