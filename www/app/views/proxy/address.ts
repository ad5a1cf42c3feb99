const HOST = String.raw`(?:[\w.-]+|\[[\da-f:]+\])`;
const WHOLE = new RegExp(String.raw`^(?:socks5|https?)://${HOST}:\d{1,5}$`, 'i');
const BARE = /^[\w.-]+:\d+$/;

/** What a link's query says: `server`, `port` and `type`. */
function fromLink(text: string): string | null {
  const field = (name: string, value: string) => new RegExp(`(?:^|[?&])${name}=(${value})`, 'i').exec(text)?.[1];
  const [server, port] = [field('server', '[^&#]+'), field('port', String.raw`\d+`)];
  if (!server || !port) return null;
  const scheme = /http/i.test(field('type', '[^&#]*') ?? '') ? 'http' : 'socks5';
  return `${scheme}://${decodeURIComponent(server)}:${port}`;
}

/**
 * The address of a proxy, as `socks5://host:port`, from whatever names one: a link, its query, an address, a host with a
 * port. Null when it is none; a name and a password are never taken.
 */
export function parseProxy(given: string): string | null {
  const text = given.trim();
  try {
    const named = fromLink(text) ?? (BARE.test(text) ? `socks5://${text}` : text);
    const address = named.replace(/^\w+(?=:\/\/)/, (scheme) => scheme.toLowerCase().replace(/^socks$/, 'socks5'));
    return WHOLE.test(address) ? address : null;
  } catch {
    // The server's name was written in a way that can't be read.
    return null;
  }
}
