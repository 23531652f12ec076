// Fetched together: who plans a guest also looks for a chair.
export { StudioGuestsPage } from './guests/guests.ts';
export { StudioStationsPage } from './stations/stations.ts';
