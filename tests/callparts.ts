/** What calls are made of, without a screen, for a page that has nothing else. */
export { api } from '../www/app/core/api';
export { bus } from '../www/app/core/bus';
export { endPage } from '../www/app/core/leaving';
export { setToken } from '../www/app/core/session';
export { socket } from '../www/app/core/socket';
export { state } from '../www/app/core/state';
export { GroupCall } from '../www/app/views/calls/group/call';
export { enter } from '../www/app/views/calls/group/enter';
export { OneCall } from '../www/app/views/calls/one/call';
