import { Component, computed, inject, input, output } from '@angular/core';
import { tap } from 'rxjs';
import type { Account, DeviceSession } from '../../../../../contract/account.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { deviceName, sessionSubLine, sortSessions } from './devices.ts';

/** Lists the devices that are signed in to the account, and signs them out. */
@Component({
  selector: 'vl-account-sessions-sheet',
  imports: [Button, ErrorState, ListGroup, ListRow, LoadingRow, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Dispositivi' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'Dove sei entrato con questo account. Se qualcosa non ti torna, fallo uscire.' | tr }}
      </p>
      @if (sessions.value()) {
        <div class="fields">
          <vl-list-group>
            @for (row of rows(); track row.id) {
              <div vl-list-row minH="64" [noBorder]="$last">
                <p class="device" [class.is-current]="row.current">
                  <b>{{ row.name }}</b> <span>{{ row.sub }}</span>
                </p>
                @if (!row.current) {
                  <button
                    row-trail
                    type="button"
                    vl-button="secondary-xs"
                    [attr.aria-label]="'Fai uscire {device}' | tr: { device: row.name }"
                    [disabled]="ending.busy()"
                    (click)="revoke(row.id)"
                  >
                    {{ ending.what() === row.id ? '…' : ('Esci' | tr) }}
                  </button>
                }
              </div>
            }
          </vl-list-group>
          @if (ending.error(); as failure) {
            <p class="error" role="alert">{{ failure }}</p>
          }
          @if (rows().length > 1) {
            <button
              type="button"
              vl-button="secondary"
              block
              [disabled]="ending.busy()"
              (click)="revokeOthers()"
            >
              {{ ending.what() === 'all' ? ('Un attimo…' | tr) : ('Esci dagli altri dispositivi' | tr) }}
            </button>
          }
        </div>
      } @else if (sessions.busy()) {
        <vl-loading-row [label]="'Carico i dispositivi' | tr" />
      } @else {
        <vl-error-state
          class="fields"
          [heading]="'I dispositivi non si sono caricati' | tr"
          (retry)="sessions.load()"
        />
      }
    </vl-sheet>
  `,
  styleUrls: ['./sheets.css', './sessions-sheet.css'],
})
export class AccountSessionsSheet {
  readonly account = input.required<ServerResource<Account>>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly sessions = new ServerResource<DeviceSession[]>(() =>
    this.api.sessions().pipe(tap((sessions) => this.count(sessions))),
  );
  protected readonly ending = new Mutation<string>();
  protected readonly rows = computed(() => {
    const now = Date.now();
    return sortSessions(this.sessions.value() ?? []).map((session) => ({
      id: session.id,
      current: session.current,
      name: deviceName(session.userAgent),
      sub: sessionSubLine(session, now),
    }));
  });

  protected revoke(id: string): void {
    this.ending.send(this.api.revokeSession(id), {
      what: id,
      task: msg('disconnettere l’altro dispositivo'),
      fallback: msg('Il dispositivo è ancora dentro. Controlla la connessione e riprova.'),
      stored: () => this.keep((session) => session.id !== id),
    });
  }

  protected revokeOthers(): void {
    this.ending.send(this.api.revokeOtherSessions(), {
      what: 'all',
      task: msg('disconnettere gli altri dispositivi'),
      fallback: msg('Gli altri dispositivi sono ancora dentro. Controlla la connessione e riprova.'),
      stored: () => this.keep(({ current }) => current),
    });
  }

  private keep(isLeft: (session: DeviceSession) => boolean): void {
    const left = (this.sessions.value() ?? []).filter(isLeft);
    this.sessions.set(left);
    this.count(left);
  }

  private count({ length }: readonly DeviceSession[]): void {
    this.account().update((account) => ({ ...account, activeSessions: length }));
  }
}
