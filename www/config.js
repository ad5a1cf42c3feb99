// The addresses of the service, best first: the main address, the web site, a regional node. For example
//   window.QUORVEX_SERVERS = ['https://api.example.org', 'https://example.org', 'https://eu.example.org'];
// If the list is empty, the page uses the address that it came from.
window.QUORVEX_SERVERS = [];

// A separate address of the realtime channel, for example 'wss://rt.example.org'.
window.VANTIRO_WS_URL = '';
