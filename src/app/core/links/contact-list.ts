import { Component, input } from '@angular/core';
import type { ContactLink } from '../../domain/contacts/contact-links.ts';
import { ListGroup, ListRow } from '../../ui/list-row.ts';
import { ExternalLink } from './external-link.ts';

/** Contact details of an artist or studio, as links. */
@Component({
  selector: 'vl-contact-list',
  imports: [ExternalLink, ListGroup, ListRow],
  template: `
    <vl-list-group>
      @for (contact of contacts(); track contact.kind) {
        <a
          vl-list-row
          truncate
          [label]="contact.label"
          [value]="contact.value + ' ↗'"
          [noBorder]="$last"
          [vlExternal]="contact.external"
          [href]="contact.href"
        ></a>
      }
    </vl-list-group>
  `,
})
export class ContactList {
  readonly contacts = input.required<readonly ContactLink[]>();
}
