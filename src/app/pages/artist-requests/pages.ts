// Fetched together: an artist goes back and forth between them all day.
export { ArtistThreadPage } from './conversation/thread.ts';
export { ArtistRequestsPage } from './list/requests.ts';
export { ArtistRequestPage } from './request/request.ts';
export { ArtistTodayPage } from './today/today.ts';
