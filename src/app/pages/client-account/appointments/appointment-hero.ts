import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { Appointment } from '../../../../../contract/projects.ts';
import { formatWeekdayDate } from '../../../domain/dates/date-texts.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { MapPreview } from '../../../ui/map-preview.ts';
import { Tr } from '../../../ui/tr.ts';
import { placeLine } from '../../../domain/place-line.ts';
import { paymentPage } from '../../../domain/requests/proposal-texts.ts';
import {
  appointmentCountLine,
  appointmentPendingLines,
  appointmentTimeLine,
  cancellationPolicyLine,
  clientNoteLine,
  mapSearchLink,
} from './appointment-texts.ts';

/** Card with the details of the next appointment, its map and any pending steps. */
@Component({
  selector: 'vl-appointment-hero',
  imports: [Avatar, Button, Card, MapPreview, RouterLink, Tr],
  templateUrl: './appointment-hero.html',
  styleUrl: './appointment-hero.css',
})
export class AppointmentHero {
  readonly appt = input.required<Appointment>();
  readonly icsHref = input.required<string>();
  /** Query parameters that let the conversation link back to this page. */
  readonly origin = input<Params>();
  readonly now = input(Date.now());
  /** Whether the client has already asked the artist for another date. */
  readonly moveSent = input(false, { transform: booleanAttribute });
  readonly move = output();
  readonly ics = output<Event>();

  protected readonly count = computed(() => appointmentCountLine(this.appt(), this.now()));
  protected readonly date = computed(() => formatWeekdayDate(this.appt().startsAt));
  protected readonly time = computed(() => appointmentTimeLine(this.appt()));
  protected readonly artist = computed(() => upperCase(this.appt().artist.displayName));
  protected readonly place = computed(() => placeLine(this.appt().place));
  protected readonly map = computed(() => mapSearchLink(this.appt().place));
  protected readonly note = computed(() => clientNoteLine(this.appt().clientNote));
  protected readonly pending = computed(() => appointmentPendingLines(this.appt()));
  protected readonly payLink = computed(() => paymentPage(this.appt().deposit));
  /** Null if the artist entered the appointment without a project: it then has no conversation. */
  protected readonly thread = computed(() => {
    const project = this.appt().project;
    return project && ['/app/progetti', project.token, project.artistSlug];
  });
  protected readonly policy = computed(() => cancellationPolicyLine(this.appt().cancellationHours));
}
