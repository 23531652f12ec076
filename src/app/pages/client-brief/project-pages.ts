// What became of a brief: fetched together, since one page leads to the other.
export { ProgettoPage } from './project/progetto.ts';
export { ThreadPage } from './project/thread.ts';
export { ProgettiPage } from './projects/progetti.ts';
