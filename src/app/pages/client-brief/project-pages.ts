// One bundle, because these pages lead to each other.
export { ProgettoPage } from './project/progetto.ts';
export { ThreadPage } from './project/thread.ts';
export { ProgettiPage } from './projects/progetti.ts';
