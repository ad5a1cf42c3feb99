// Where the service is, best address first: the main address, the web site, a regional node. For example
//   window.QUORVEX_SERVERS = ['https://api.example.org', 'https://example.org', 'https://eu.example.org'];
// Left empty, the page talks to the address that it came from.
window.QUORVEX_SERVERS = [];

// A separate realtime endpoint beside the main address, for example 'wss://rt.example.org'.
window.VANTIRO_WS_URL = '';
