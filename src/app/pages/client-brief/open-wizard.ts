import type { Router } from '@angular/router';
import type { Project } from '../../../../contract/projects.ts';
import { briefEntryQuery } from '../../domain/brief/brief-entry.ts';
import { stepForMissing } from './brief-missing.ts';
import type { BriefStore } from './brief-store.ts';

/** Opens the wizard with the draft in `brief`, at the first step with a missing answer. */
export async function openWizard(
  brief: BriefStore,
  router: Router,
  { missing }: Pick<Project, 'missing'>,
  { replaceUrl = false } = {},
): Promise<void> {
  brief.goTo(stepForMissing(brief.mode(), missing));
  await router.navigate(['/app/progetti/brief'], { queryParams: briefEntryQuery(brief.entry()), replaceUrl });
}
