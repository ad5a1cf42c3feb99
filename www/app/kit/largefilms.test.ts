import { afterEach, expect, test, vi } from 'vitest';
import './largefilms';

afterEach(() => document.body.replaceChildren());

/** A packed WebM that says it has 100 × 100 pixels. Its frames have 7200 × 7200. */
const FILM =
  'H4sIAAAAAAACA+3Py2tUZxgH4O+kIoKLoqAUGXC8oBAhjIp46aJxzCwsHZXMeNmJScwgURHGS6GbfDOJGY0iBTdGxUtWoogXVHA2gojBtZBCFxUEBXFhFclK' +
  '8SRaqn+Au+fl+RY/zu+c7z3zCv+MXsgfjUl+Ij1v47T8uzgjXxs4srtrX34otuQHY8tPpf5KEtJJyq9mFc8ebBabw6WrA3M2XuktXYuXPqe55et9afqr2DyR' +
  'ptnlh5XStVqSLTZPpjFTaqYP60n56eupD4WwI3ynmdzqVuv4zfqP+fZi/8nfdh3uXbW2bcXqtuW53Pb13+aOY432U+1Tr02u//D6l+XWjcek+qixZCxzINv5' +
  '6/tzMSy8c65+aH9PI4ajg9t2btuyph6TRc/rAz+PPAnPhm/UQs/99IzElskf/1CtXux+0F8ZGymMDhU2bdjcUejsGPr26mp1vPvBcPf/l1TGLn3dPp22u9P2' +
  'yql2du+ersMHfq+MXS6MNjq2dq4vb9y8KS3lcusmLW/L/TchzN9w99CC0rKXMYwuKC2OIfRv6Wo9n7RmM9nMzMczBgcbZwYav9TC9LnTJqbHngt9f59duuYP' +
  'AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAACA76MnfHxx' +
  'J2RKzb4/m6dux3Dv+ERM/q0ll9/EHz4Bep9zMBpVAQA=';

test('a video whose frames are far larger than its file says loses its source, also the next time', async () => {
  const packed = Uint8Array.from(atob(FILM), (sign) => sign.charCodeAt(0));
  const unpacked = new Response(new Blob([packed]).stream().pipeThrough(new DecompressionStream('gzip')));
  const address = URL.createObjectURL(new Blob([await unpacked.arrayBuffer()], { type: 'video/webm' }));
  for (let time = 0; time < 2; time++) {
    const video = document.createElement('video');
    video.src = address;
    document.body.append(video);
    await vi.waitFor(() => expect(video.hasAttribute('src')).toBe(false));
    expect(video.videoWidth).toBe(0);
  }
});
