import { Component, signal } from '@angular/core';
import {
  artistFitReasons,
  clientFitReasons,
  fitLevelLabel,
  fitReasonsFromScore,
  normalizeFitReasons,
} from '../../domain/requests/fit.ts';
import { Card } from '../../ui/card.ts';
import { FitLabel } from '../../ui/fit-label.ts';
import { FitReasons } from '../../ui/fit-reasons.ts';
import { CLIENT, FULL_NAME_ARTIST } from './sample-names.ts';

@Component({
  selector: 'vl-fit-gallery',
  imports: [Card, FitLabel, FitReasons],
  template: `
    <h2>Widget · fit</h2>

    <h3>vl-fit-reasons why (artista «Perché è compatibile»)</h3>
    <vl-card><vl-fit-reasons [items]="fromScore" /></vl-card>

    <h3>vl-fit-reasons why-stacked (sh:perche)</h3>
    <vl-fit-reasons variant="why-stacked" [items]="stacked" />

    <h3>vl-fit-reasons ticks + verdict (a-richiesta)</h3>
    <vl-card>
      <vl-fit-reasons variant="ticks" [items]="forArtist" [verdict]="verdict" [(expanded)]="open" />
    </vl-card>
    <p class="note">Aperto: {{ open() ? 'sì' : 'no' }}</p>

    <h3>vl-fit-reasons reasons (sh:assegna, riga scelta)</h3>
    <div class="chosen">
      {{ artist }}
      <vl-fit-reasons variant="reasons" [items]="fromServer" />
    </div>

    <h3>vl-fit-label candidate (a-calendario) · result (risultati)</h3>
    <div class="column">
      @for (level of levels; track level) {
        <div class="spread">{{ client }} <vl-fit-label [label]="level" /></div>
      }
      <vl-fit-label variant="result" label="ALTA" suffix="0 KM" />
      <vl-fit-label variant="result" label="BUONA" suffix="37 KM" />
      <vl-fit-label variant="result" label="POSSIBILE" suffix="184 KM" />
    </div>
  `,
  styleUrl: './widget-gallery.css',
})
export class FitGallery {
  protected readonly open = signal(false);
  protected readonly artist = FULL_NAME_ARTIST;
  protected readonly client = CLIENT;
  protected readonly levels = ['ALTA', 'BUONA', 'POSSIBILE'] as const;

  protected readonly fromScore = fitReasonsFromScore(85);
  protected readonly stacked = clientFitReasons([
    { code: 'STYLE', ok: true },
    { code: 'ZONE', ok: true },
    { code: 'BUDGET', ok: false },
    { code: 'DISTANCE', ok: true },
    { code: 'AVAILABILITY', ok: false },
  ]);
  protected readonly forArtist = artistFitReasons(
    ['STYLE', 'ZONE', 'BUDGET', 'SIZE', 'TIMING'].map((code) => ({ code, ok: true })),
  );
  protected readonly verdict = fitLevelLabel('OTTIMO');
  protected readonly fromServer = normalizeFitReasons([
    { ok: true, text: 'è tra i lavori che sta cercando: schiene ornamentali' },
    { ok: true, text: 'stile coerente col portfolio' },
    { ok: true, text: 'budget compatibile' },
    { ok: false, text: 'zona nuova per lei' },
  ]);
}
