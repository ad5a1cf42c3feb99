/*
 * Loads a small film whose frames outgrow the size told in its file, and checks that the guard
 * takes its `src` away. The film is unpacked from text into a blob, whose address both videos use.
 */
import { afterEach, expect, test, vi } from 'vitest';
import './largefilms';

afterEach(() => document.body.replaceChildren());

/** A packed WebM that says it has 100 × 100 pixels. Its frames have 4000 × 4000. */
const FILM =
  'H4sIAAAAAAACA+3dzWsTQRjH8dlYSlEkKBiKCAY9CD2ErSKt9WC6zR4KpindWPEkNrHbN6WwbRU8mNkkzdooRfBiWmnanMRSfKEKzaVQxaB/QAQPCoJePPhy' +
  'CB4UdxtF+wd4ke/DZw4/5tmZZ/6C3au/KS1o01LRau76Ihu0r7JJszOXzg9c0HLSp2Wlr9lImYrwamRmV3RuYi1azhv3Mnu67w4ay3KxngLxlVE3vYqWr7tp' +
  'd3zDNJZtJViP+4yyu2mPTHysnyPOiH9V3lQPW6oP0n4tHE3dOHluavDosdDhtlCrqp7u3Joj15zwbHjzM2/8jZVf03VUpWI9c9q2Dye+XR2PzUtxYHU+PXkx' +
  '6Ugxne0/29/bnpbKwXfpzPHCC/E2f98WyTV3FaTPe/h3yyom1lNmpaCXcnpPVyyi90VyW6+2rGpiPZ/4c4lZWfy7+5bbnXC7j2x2B8eGB6bGL5uVJb3kRE71' +
  'dca7Yz1uk6p2eFpD6u8SYn/X48ng0MsPUpSCQ0+lEKnewM47SkvRX/TveN6UzTq3M84JWzQGGmqNMrkw+nruUPsVAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA' +
  'AAAAAAAAAAAAAAAAAADwv0iKH+9Xhff3qJvl2UdSPJmpSeWzrSx9ktt+Air6iCm6agAA';

test('a video whose frames are far larger than its file says loses its source, also the next time', async () => {
  const packed = Uint8Array.from(atob(FILM), (sign) => sign.charCodeAt(0));
  const unpacked = new Response(new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip')));
  const address = URL.createObjectURL(new Blob([await unpacked.arrayBuffer()], { type: 'video/webm' }));
  // The second video is a new element, so nothing but the remembered address links it to the
  // first.
  for (let time = 0; time < 2; time++) {
    const video = document.createElement('video');
    video.src = address;
    document.body.append(video);
    // 4000 × 4000 are 16,000,000 pixels, above the limit of at most 10,000,000 for a film that
    // says 100 × 100.
    await vi.waitFor(() => expect(video.hasAttribute('src')).toBe(false));
    expect(video.videoWidth).toBe(0);
  }
});
