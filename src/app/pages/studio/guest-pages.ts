// One lazy-loaded chunk, because planning a guest's stay also involves the stations.
export { StudioGuestsPage } from './guests/guests.ts';
export { StudioStationsPage } from './stations/stations.ts';
