import { NgTemplateOutlet } from '@angular/common';
import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { Appointment, AppointmentList } from '../../../../../contract/projects.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { AppointmentsApi } from '../../../core/api/appointments-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { DraftStorage } from '../../../core/unsent/draft-storage.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { PlatformService } from '../../../core/device/platform.ts';
import { ResponseCache } from '../../../core/server-state/response-cache.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { MINUTE_MS } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Tr } from '../../../ui/tr.ts';
import { OtherAccount } from '../../auth/other-account.ts';
import { ProjectClaim } from '../../client-brief/project-claim.ts';
import { AppointmentHero } from './appointment-hero.ts';
import { appointmentRow } from './appointment-texts.ts';
import { SpostaSheet, moveDraftKey } from './sposta-sheet.ts';

/** The client's appointments: the next one in detail, the others in one row each. */
@Component({
  selector: 'vl-page-client-appuntamenti',
  imports: [
    AppointmentHero,
    Avatar,
    Button,
    Callout,
    DividedList,
    DividedRow,
    EmptyState,
    ErrorState,
    LoadingRow,
    NgTemplateOutlet,
    OtherAccount,
    RouterLink,
    SectionTitle,
    Sentence,
    SpostaSheet,
    Tr,
  ],
  templateUrl: './appuntamenti.html',
  styleUrl: './appuntamenti.css',
  host: { class: 'vl-page' },
})
export class AppuntamentiPage {
  /**
   * Query parameter, set in the email about an appointment that an artist entered with this client's email
   * address.
   */
  readonly verifica = input<string>();

  private readonly account = inject(AccountApi);
  private readonly api = inject(AppointmentsApi);
  private readonly auth = inject(AuthService);
  private readonly claim = inject(ProjectClaim);
  private readonly platform = inject(PlatformService);
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly drafts = inject(DraftStorage);
  protected readonly back = inject(BackNavigationService);
  /**
   * If true, the empty page offers to switch accounts. Artists only get here from an email, which may have
   * been meant for another account.
   */
  protected readonly isArtist = this.auth.isArtist;

  protected readonly list = new ServerResource<AppointmentList>(
    () => this.read(),
    msg('Non siamo riusciti a caricare i tuoi appuntamenti. Controlla la connessione e riprova.'),
    inject(ResponseCache).of('appointments'),
  );
  /**
   * Requests a link to verify the email address. Until it is verified, appointments that artists have entered
   * aren't listed.
   */
  protected readonly proof = new ServerResource(
    () => (this.verifica() ? this.account.proveAddress() : null),
    msg('Non siamo riusciti a mandarti il link per vedere qui anche gli appuntamenti segnati dagli artisti.'),
  );
  protected readonly linkSentTo = computed(() =>
    this.proof.value()?.waits ? (this.auth.user()?.email ?? null) : null,
  );
  protected readonly now = signal(Date.now());
  protected readonly next = computed(() => this.list.value()?.next ?? null);
  protected readonly sections = computed(() => {
    const { upcoming = [], past = [] } = this.list.value() ?? {};
    return [
      { title: translate('In arrivo{_date}', { _date: '' }), rows: upcoming.map(toRow) },
      { title: translate('Passati'), rows: past.map(toRow) },
    ].filter(({ rows }) => rows.length);
  });

  /** The appointment being rescheduled. Kept here because `next` may change when the list is refreshed. */
  protected readonly toMove = signal<Appointment | null>(null);
  protected readonly moving = new Mutation(this.toMove);
  protected readonly fileFailed = signal(false);

  constructor() {
    new InPageHistory();
    restoreScroll(this.sections);
    pollWhileVisible(() => this.list.refresh());
    const clock = setInterval(() => this.now.set(Date.now()), MINUTE_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  protected goProjects(): void {
    void this.back.jump('/app/progetti');
  }

  protected icsHref({ id, icsKey }: Appointment): string {
    return this.api.icsUrl(id, icsKey);
  }

  /** On phones, opens the file in the browser, because the app's web view can't save files. */
  protected async onIcs(event: Event, appointment: Appointment): Promise<void> {
    if (!this.platform.isNative()) return;
    event.preventDefault();
    try {
      const { Browser } = await this.plugins.browser();
      await Browser.open({ url: this.icsHref(appointment) });
    } catch {
      this.fileFailed.set(true);
    }
  }

  protected openMove(): void {
    this.moving.clearError();
    this.toMove.set(this.next());
  }

  protected sendMove(appointment: Appointment, text: string): void {
    this.moving.send(this.api.requestReschedule(appointment.id, text ? { text } : {}), {
      task: msg('chiedere a {name} di spostare l’appuntamento'),
      values: { name: appointment.artist.displayName },
      fallback: msg('Non siamo riusciti a inviare la richiesta. Riprova.'),
      stored: () => this.drafts.forget(moveDraftKey(appointment)),
      done: () => {
        this.toMove.set(null);
        const asked = { ...appointment, rescheduleRequestedAt: new Date().toISOString() };
        this.list.update((list) => (list.next?.id === appointment.id ? { ...list, next: asked } : list));
      },
    });
  }

  /**
   * First adds the projects on this device to the account, so that dates chosen without an account are listed
   * too.
   */
  private async read(): Promise<AppointmentList> {
    await this.claim.forAccount();
    return firstValueFrom(this.api.appointments());
  }
}

const toRow = (appointment: Appointment) => ({
  ...appointmentRow(appointment),
  link: appointment.project && ['/app/progetti', appointment.project.token],
});
