/*
 * Turns a recipe into a finished Opus file. The notes from compose are played into an offline
 * context, which renders faster or slower than real time. The two channels are then brought to a
 * common level, encoded as Opus packets and wrapped in Ogg pages. It needs an environment with Web
 * Audio and WebCodecs, such as a browser.
 */
import { chances, compose } from './compose.mjs';
import { instruments } from './instruments.mjs';
import { ogg } from './ogg.mjs';

const RATE = 48_000;
const BITS_PER_SECOND = 32_000;

/** Reverb: fading noise, different for each ear. */
function room(context) {
  const buffer = context.createBuffer(2, RATE * 1.9, RATE);
  for (const side of [0, 1]) {
    const data = buffer.getChannelData(side);
    let last = 0;
    for (let i = 0; i < data.length; i++) {
      // The weights add up to 1, so the smoothed noise stays between -1 and 1.
      last = 0.62 * last + 0.38 * (context.chance() * 2 - 1);
      // Falls to about 11% at half time and to almost nothing at the end, so the echo doesn't
      // break off.
      data[i] = last * (1 - i / data.length) ** 3.2;
    }
  }
  const echo = context.createConvolver();
  echo.buffer = buffer;
  return echo;
}

/** For each instrument, its position from left to right, and its share of reverb. */
const SEATS = { bass: [0, 0], kick: [0, 0], snare: [0.06, 0.1], hat: [0.3, 0.05], shaker: [-0.35, 0.1], pad: [0, 0.35] };

async function play(recipe) {
  const { notes, seconds, dust } = compose(recipe);
  const context = new OfflineAudioContext(2, Math.ceil(seconds * RATE), RATE);
  // Must be set before the hiss, the room and the notes, which all draw from it in this order.
  context.chance = chances(`${recipe.title} sounds`);
  context.hiss = context.createBuffer(1, RATE * 2, RATE);
  const hiss = context.hiss.getChannelData(0);
  for (let i = 0; i < hiss.length; i++) hiss[i] = context.chance() * 2 - 1;

  const mix = context.createGain();
  mix.connect(context.destination);
  const echo = room(context);
  echo.connect(mix);
  const seats = new Map();
  // Gives each instrument one place, shared by its notes. The place feeds the mix directly and, by
  // its share, the echo.
  const seat = (by) => {
    if (seats.has(by)) return seats.get(by);
    // An instrument without a seat goes left or right by the number of places given so far: the
    // first goes left, and bass or drums count too.
    const [side, far] = SEATS[by] ?? [seats.size % 2 ? 0.22 : -0.22, 0.22];
    const place = context.createStereoPanner();
    place.pan.value = side;
    place.connect(mix);
    const sent = context.createGain();
    sent.gain.value = far;
    place.connect(sent).connect(echo);
    seats.set(by, place);
    return place;
  };
  for (const note of notes) instruments[note.by](context, seat(note.by), note);
  // Crackle made of very faint hats, 0.03 to 0.33 s apart. It goes straight to the mix, without
  // position or reverb.
  if (dust)
    for (let at = 0; at < seconds; at += 0.03 + context.chance() * 0.3)
      instruments.hat(context, mix, { at, loud: 0.05 * context.chance() });

  const sound = await context.startRendering();
  const sides = [0, 1].map((side) => sound.getChannelData(side));
  // Brings all tunes to the same loudness, without clipping.
  const power = Math.sqrt(sides.reduce((sum, side) => sum + side.reduce((all, x) => all + x * x, 0), 0) / sides[0].length / 2);
  const gain = 0.13 / power;
  const end = sides[0].length;
  for (const side of sides)
    for (let i = 0; i < end; i++) side[i] = Math.tanh(side[i] * gain) * Math.min(1, (end - i) / (RATE * 1.1)) * 0.94;
  return sides;
}

async function encode(sides) {
  const packets = [];
  let head;
  const encoder = new AudioEncoder({
    output(chunk, about) {
      // The description holds the Opus header that ogg needs. It is read from the first chunk
      // only, since later ones may come without a configuration.
      head ??= new Uint8Array(about.decoderConfig.description);
      const packet = new Uint8Array(chunk.byteLength);
      chunk.copyTo(packet);
      packets.push(packet);
    },
    error: (error) => console.error(error),
  });
  encoder.configure({ codec: 'opus', sampleRate: RATE, numberOfChannels: 2, bitrate: BITS_PER_SECOND });
  const [left, right] = sides;
  for (let at = 0; at < left.length; at += RATE) {
    const [a, b] = [left.subarray(at, at + RATE), right.subarray(at, at + RATE)];
    // The planar format wants all samples of the left channel, then all of the right. The last
    // piece may be shorter than a second.
    const data = new Float32Array([...a, ...b]);
    const audio = {
      format: 'f32-planar',
      sampleRate: RATE,
      numberOfFrames: a.length,
      numberOfChannels: 2,
      timestamp: (at / RATE) * 1e6,
      data,
    };
    encoder.encode(new AudioData(audio));
  }
  // Output arrives later than the calls of encode, so without this wait packets would be missing.
  await encoder.flush();
  return { head, packets, samples: left.length };
}

/** Renders a tune and returns the file in Base64. */
export async function record(recipe) {
  const { head, packets, samples } = await encode(await play(recipe));
  return ogg(head, packets, samples, { TITLE: recipe.title, ARTIST: recipe.artist }).toBase64();
}
