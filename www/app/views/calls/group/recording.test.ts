import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Me } from '#common/types';
import { ApiError } from '#core/api';
import { socket } from '#core/net/socket';
import { Line, service } from '#core/standin';
import { state } from '#core/state';
import { videoMeta } from '#kit/files';
import { $, $$ } from '#kit/html';
import { soundGraph } from '../voice/sounds';
import { GroupCall, type Peer } from './call';
import { startRecorder } from './recording';

const files: Blob[] = [];
/**
 * How many of the next uploads fail. With 1, the first one throws and the second succeeds.
 */
let refuses = 0;
// Vitest moves this call above the imports. That works because `files` and `refuses` are touched
// only when `upload` runs, not when the mock is created.
vi.mock('#core/net/upload', () => ({
  async upload(file: Blob) {
    files.push(file);
    if (refuses-- > 0) throw new ApiError('Нет места');
    return { url: '/uploads/call.weba' };
  },
}));

const toasts = () => $$('.toast').map(({ textContent }) => textContent);
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** A track with a hum, until the test ends. */
function voice(): MediaStreamTrack {
  const hum = new OscillatorNode(soundGraph());
  const out = soundGraph().createMediaStreamDestination();
  hum.connect(out);
  hum.start();
  onTestFinished(() => hum.stop());
  return out.stream.getAudioTracks()[0];
}

/** The loudness of the first and last quarter. */
async function halves(file: Blob): Promise<[number, number]> {
  // The peak of the first channel. In a file of 2.4 s, each part covers 0.6 s.
  const sound = (await soundGraph().decodeAudioData(await file.arrayBuffer())).getChannelData(0);
  const peak = (part: Float32Array) => part.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  return [peak(sound.subarray(0, sound.length * 0.25)), peak(sound.subarray(sound.length * 0.75))];
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 7, name: 'Аня' } as Me;
  socket.close();
  socket.open();
  Line.last.accept();
  // Empties the array in place, as the mock keeps writing to this same one.
  files.length = refuses = 0;
});

test('whoever comes later is in the recording; it outlasts the call, and what could not be sent', async () => {
  const call = new GroupCall({ id: 3, title: 'Поход' }, 'call');
  startRecorder(call);
  await call.action('record');
  expect([call.recording, toasts(), Line.last.sent.at(-1)]).toEqual([
    true,
    ['Запись началась'],
    { t: 'live:chat', d: { chat_id: 3, text: '🔴 Звонок записывается' } },
  ]);
  // Nobody is connected during this time, so this part of the file must be silent but still
  // present.
  await wait(1200);
  call.peers.set(8, { tracks: new Map([['mic', voice()]]) } as unknown as Peer);
  // The redraw makes the recorder look at the peers again and add the new voice.
  call.redraw();
  await wait(1200);
  refuses = 1;
  call.end();
  // The call counts as no longer recorded at once, though saving has only begun.
  expect(call.recording).toBe(false);
  await vi.waitFor(() => expect($('.modal p')?.textContent).toBe('Не удалось сохранить запись: Нет места'));
  // The primary button is the one that tries again.
  $('.modal .primary')!.click();
  (await service.next('POST /api/chats/private')).answer({ id: 20, type: 'private', title: 'Избранное', saved: true });
  const message = await service.next('POST /api/chats/20/messages');
  expect(message.body).toMatchObject({
    type: 'audio',
    media: {
      url: '/uploads/call.weba',
      title: 'Запись: Поход',
      name: 'call.weba',
      duration: expect.any(Number),
      performer: expect.stringMatching(/\d:\d\d/),
    },
  });
  message.answer({ id: 1, chat_id: 20, type: 'audio', created_at: Date.now() });
  await vi.waitFor(() => expect(toasts()).toContain('Запись сохранена в «Избранное» 🎙'));
  const [before, after] = await halves(files[1]);
  // The retry sends the same recording. It is quiet at the start, before the voice came, and
  // audible at the end.
  expect([files[0], before < 0.01, after > 0.1]).toEqual([files[1], true, true]);
  // The voice alone lasted about 1.2 s, so a longer file proves that the silent part was kept.
  expect((await videoMeta(files[1])).duration).toBeGreaterThan(1.5);
});

test('a recording that ends at once leaves nothing, and a device that can’t record says so', async () => {
  const call = new GroupCall({ id: 3, title: 'Поход' }, 'call');
  onTestFinished(() => call.end());
  startRecorder(call);
  await call.action('record');
  await call.action('record');
  // Set up only now, so that the recording above could start normally.
  const refused = vi.spyOn(MediaRecorder.prototype, 'start').mockImplementation(() => {
    throw new DOMException('', 'NotSupportedError');
  });
  await call.action('record');
  refused.mockRestore();
  expect([call.recording, toasts().at(-1)]).toEqual([false, 'Запись недоступна на этом устройстве']);
  // Stopping doesn't wait for the file to be finished, so an unwanted upload or dialog would
  // appear only after a moment.
  await wait(500);
  expect([files, $('.modal')]).toEqual([[], null]);
});
