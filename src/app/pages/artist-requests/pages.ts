// One lazy-loaded chunk, because artists switch between these pages all day.
export { ArtistThreadPage } from './conversation/thread.ts';
export { ArtistRequestsPage } from './list/requests.ts';
export { ArtistRequestPage } from './request/request.ts';
export { ArtistTodayPage } from './today/today.ts';
