/*
 * Exercises `reach` against real HTTP servers on the loopback address, so a refusal comes from the
 * address check and not from a closed port. Each test starts its servers with `host`, whose
 * `asked` list shows which requests got through. As loopback is itself refused, a test that needs
 * a first hop opens it with BOTS_REACH or the `site` option.
 */
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { reach } from './outside';

// `isNamed` reads this variable at each hop, so a value left behind would carry over into the next
// test.
afterEach(() => void delete process.env.BOTS_REACH);

/** A server on this machine, and the requests that it got. */
async function host(answer: RequestListener): Promise<{ at: string; asked: string[] }> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url} ${request.headers.authorization ?? ''}`.trim());
    answer(request, response);
  });
  // Port 0 lets the system pick a free one. The port is part of `at`, since BOTS_REACH is matched
  // against host and port together.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => void server.close());
  return { at: `127.0.0.1:${(server.address() as AddressInfo).port}`, asked };
}

test('no way leads to this machine or its network', async () => {
  const inner = await host((_, response) => response.end('secret'));
  const port = inner.at.split(':')[1];
  for (const name of ['127.0.0.1', 'localhost', '[::1]', '[::ffff:127.0.0.1]', '2130706433', '0x7f.1', '0.0.0.0', '[::]', '127.1'])
    await expect(reach(`http://${name}:${port}/`), name).rejects.toMatchObject({ status: 403 });
  for (const address of ['http://10.1.2.3/', 'http://169.254.169.254/latest/meta-data', 'https://[fe80::1]/', 'http://[64:ff9b::7f00:1]/'])
    await expect(reach(address), address).rejects.toMatchObject({ status: 403 });
  for (const address of ['file:///etc/passwd', 'ftp://example.org', 'example.org', ''])
    await expect(reach(address), address).rejects.toMatchObject({ status: 400 });

  // Only the first hop is named in BOTS_REACH, so the redirect must be checked anew: `outer` gets
  // one request, `inner` none.
  const outer = await host((_, response) => response.writeHead(302, { Location: `http://localhost:${port}/` }).end());
  process.env.BOTS_REACH = outer.at;
  await expect(reach(`http://${outer.at}/`)).rejects.toMatchObject({ status: 403 });
  expect([outer.asked.length, inner.asked]).toEqual([1, []]);
});

test('the public addresses of this machine are closed, too; only the sites of bots are open there', async () => {
  const seen: unknown[] = [];
  const own = await host(({ url, headers }, response) => {
    seen.push([url, headers.host, headers['x-forwarded-for'], headers['x-init-data']]);
    response.writeHead(url === '/b/away' ? 302 : 200, { Location: '/api/me' }).end();
  });
  const found = os.networkInterfaces();
  // No blocked range holds these two addresses, so only the comparison with the machine's own
  // interfaces can refuse them.
  const open = { address: '8.8.4.4', family: 'IPv4' as const, netmask: '', mac: '', internal: false, cidr: null };
  vi.spyOn(os, 'networkInterfaces').mockReturnValue({
    ...found,
    eth9: [open, { ...open, address: '2a00:1450::5', family: 'IPv6', scopeid: 0 }],
  });
  onTestFinished(() => void vi.restoreAllMocks());
  for (const name of ['8.8.4.4', '[2a00:1450:0::5]']) await expect(reach(`http://${name}/`), name).rejects.toMatchObject({ status: 403 });

  const site = `http://${own.at}`;
  const headers = { Host: 'inner.example', 'X-Forwarded-For': '10.0.0.1', 'X-Init-Data': 'mine' };
  expect(await reach(`${site}/b/my_bot/`, { site, headers })).toMatchObject({ status: 200 });
  expect(seen).toEqual([['/b/my_bot/', own.at, undefined, 'mine']]);
  // Both dotted paths are normalised to /api/me before the /b/ prefix is compared. /b/away is
  // sent, and its redirect is refused.
  for (const path of ['/api/me', '/b/../api/me', '/b/%2e%2e/api/me', '/b/away'])
    await expect(reach(site + path, { site }), path).rejects.toMatchObject({ status: 403 });
});

test('redirects are followed without the keys of the first host, and nobody sends more than is wanted', async () => {
  const second = await host((_, response) => response.end('0123456789'));
  const first = await host((_, response) => response.writeHead(307, { Location: `http://${second.at}/there` }).end());
  process.env.BOTS_REACH = `${first.at} ${second.at}`;
  const sent = { method: 'POST', headers: { Authorization: 'key' }, body: 'Привет' };
  const { status, bytes, url } = await reach(`http://${first.at}/here`, sent);
  expect([status, String(bytes), url]).toEqual([200, '0123456789', `http://${second.at}/there`]);
  // A 307 keeps POST, while another port is already another origin, so `Authorization` is dropped.
  expect([first.asked, second.asked]).toEqual([['POST /here key'], ['POST /there']]);
  // The answer has 10 bytes, one above the limit.
  await expect(reach(`http://${second.at}/`, { most: 9 })).rejects.toMatchObject({ status: 502 });
  const silent = await host(() => {});
  process.env.BOTS_REACH = silent.at;
  await expect(reach(`http://${silent.at}/`, { timeout: 100 })).rejects.toMatchObject({ status: 502 });
});
