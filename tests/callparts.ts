/** The modules behind calls, for a page without the application. */

export { endPage } from '../www/app/core/account/signout';
export { api } from '../www/app/core/api';
export { bus } from '../www/app/core/bus';
export { setToken } from '../www/app/core/net/session';
export { socket } from '../www/app/core/net/socket';
export { state } from '../www/app/core/state';
export { GroupCall } from '../www/app/views/calls/group/call';
export { enter } from '../www/app/views/calls/group/enter';
export { OneCall } from '../www/app/views/calls/one/call';
