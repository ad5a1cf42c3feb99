const HOST = String.raw`(?:[\w.-]+|\[[\da-f:]+\])`;
const WHOLE = new RegExp(String.raw`^(?:socks5|https?)://${HOST}:\d{1,5}$`, 'i');
const BARE = /^[\w.-]+:\d+$/;

/** Reads `server`, `port` and `type` from the query of a link. */
function fromLink(text: string): string | null {
  const field = (name: string, value: string) => new RegExp(`(?:^|[?&])${name}=(${value})`, 'i').exec(text)?.[1];
  const [server, port] = [field('server', '[^&#]+'), field('port', String.raw`\d+`)];
  if (!server || !port) return null;
  const scheme = /http/i.test(field('type', '[^&#]*') ?? '') ? 'http' : 'socks5';
  return `${scheme}://${decodeURIComponent(server)}:${port}`;
}

/**
 * Finds the address of a proxy in a link, an address or "host:port", and returns it as `socks5://host:port`. Null if
 * there is none. User names and passwords are dropped.
 */
export function parseProxy(given: string): string | null {
  const text = given.trim();
  try {
    const named = fromLink(text) ?? (BARE.test(text) ? `socks5://${text}` : text);
    const address = named.replace(/^\w+(?=:\/\/)/, (scheme) => scheme.toLowerCase().replace(/^socks$/, 'socks5'));
    return WHOLE.test(address) ? address : null;
  } catch {
    // `decodeURIComponent` has failed.
    return null;
  }
}
