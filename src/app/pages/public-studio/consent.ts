import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { catchError, of, throwError } from 'rxjs';
import type { ConsentQuestionKey, ConsentQuestionnaire } from '../../../../contract/consents.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { httpStatus } from '../../core/http/http.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { formatWeekdayDate } from '../../domain/dates/date-texts.ts';
import { formatTime } from '../../domain/dates/times.ts';
import { upperCase } from '../../domain/intl-formats.ts';
import {
  CONSENT_CLIENT_TEXTS,
  CONSENT_DOUBT_NOTE,
  MINOR_CONSENT_NOTE,
} from '../../domain/studios/consent-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Checkbox } from '../../ui/checkbox.ts';
import { Facts } from '../../ui/facts.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Logo } from '../../ui/logo.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';

/** Explains why the questionnaire can't be shown. */
interface DeadEnd {
  readonly heading: string;
  readonly text: string;
  readonly canRetry?: boolean;
}

const DEAD_LINKS: Readonly<Record<number, DeadEnd>> = {
  410: {
    heading: msg('Questo link è scaduto'),
    text: msg(
      'Il questionario vale fino al giorno dopo l’appuntamento. Se ti serve ancora, chiedilo allo studio.',
    ),
  },
  404: {
    heading: msg('Questo link non funziona'),
    text: msg(
      'Forse lo studio ne ha mandato uno più nuovo: usa l’ultimo che hai ricevuto, o chiedilo allo studio.',
    ),
  },
};
const NOT_LOADED: DeadEnd = {
  heading: msg('Non riesco a caricare il questionario'),
  text: msg('Controlla la connessione e riprova.'),
  canRetry: true,
};

/**
 * Consent questionnaire that clients read before the appointment, at home or at the counter. The ticks stay
 * on the page: nothing is sent or stored.
 */
@Component({
  selector: 'vl-page-consenso',
  imports: [Button, Callout, Checkbox, Facts, LoadingRow, Logo, RouterLink, SectionTitle, Tr],
  templateUrl: './consent.html',
  styleUrl: './consent.css',
})
export class ConsensoPage {
  readonly token = input.required<string>();

  private readonly api = inject(PublicApi);
  private readonly isBrowser = inject(PlatformService).isBrowser;

  protected readonly resource = new ServerResource<ConsentQuestionnaire | DeadEnd>(() => {
    const token = this.token();
    if (!this.isBrowser) return null;
    return this.api.consentByToken(token).pipe(
      catchError((error: unknown) => {
        const end = DEAD_LINKS[httpStatus(error) ?? 0];
        return end ? of(end) : throwError(() => error);
      }),
    );
  });
  protected readonly questionnaire = computed(() => {
    const answer = this.resource.value();
    return answer && 'questions' in answer ? answer : null;
  });
  protected readonly deadEnd = computed(() => {
    const answer = this.resource.value();
    if (answer) return 'questions' in answer ? null : answer;
    return this.resource.error() === null ? null : NOT_LOADED;
  });
  protected readonly context = computed(() => {
    const form = this.questionnaire();
    if (!form) return '';
    const { studioName: studio, artistName: artist, startsAt } = form;
    const [day, time] = [formatWeekdayDate(startsAt), formatTime(startsAt)];
    return upperCase(translate('{studio} · con {artist} · {day}, {time}', { studio, artist, day, time }));
  });

  protected readonly ticked = signal<readonly ConsentQuestionKey[]>([]);
  protected readonly done = computed(
    () => this.questionnaire()?.questions.every((key) => this.ticked().includes(key)) ?? false,
  );

  protected readonly texts = CONSENT_CLIENT_TEXTS;
  protected readonly minorNote = MINOR_CONSENT_NOTE;
  protected readonly doubtNote = CONSENT_DOUBT_NOTE;
  protected readonly doneNote = msg('Tutto spuntato. Porta un documento: il modulo lo firmi in studio.');

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Questionario di consenso')} — Vellora`,
      description: translate('Il questionario da leggere prima della seduta.'),
      path: '/consenso',
      noIndex: true,
    });
  }

  protected toggle(key: ConsentQuestionKey): void {
    this.ticked.update((keys) =>
      keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key],
    );
  }
}
