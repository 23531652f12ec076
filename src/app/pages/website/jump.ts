import { Directive, inject, input } from '@angular/core';
import { isPlainClick } from '../../core/frame/plain-click.ts';
import { RouteMetaService } from '../../core/navigation/route-meta.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';

/** A link to a section of the current page. */
@Directive({
  selector: 'a[vlJump]',
  // The URL needs the path, because the document has a base URL: a bare fragment would lead to another page.
  host: { '[attr.href]': "page().path + '#' + section()", '(click)': 'jump($event)' },
})
export class Jump {
  /** Id of the section's element. */
  readonly section = input.required<string>({ alias: 'vlJump' });

  protected readonly page = inject(RouteMetaService).meta;
  private readonly scroll = inject(ScrollService);

  protected jump(event: MouseEvent): void {
    if (!isPlainClick(event)) return;
    event.preventDefault();
    this.scroll.scrollToId(this.section(), true);
  }
}
