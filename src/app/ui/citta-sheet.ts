import { booleanAttribute, Component, input, output } from '@angular/core';
import type { DirectoryCity } from '../../../contract/directory.ts';
import {
  artistCountLabel,
  cityDistanceLabel,
  type CityChoice,
  isSameCity,
} from '../domain/catalog/city-choice.ts';
import { ListPick } from './list-pick.ts';
import { Sheet, SheetTitle } from './sheet.ts';
import { Tr } from './tr.ts';

/** Sheet for selecting one of the given cities. The parent closes it. */
@Component({
  selector: 'vl-citta-sheet',
  imports: [ListPick, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Tutte le città' | tr }}</vl-sheet-title>
      <p class="vl-p-help">{{ lead() }}</p>
      <div class="rows">
        @for (city of cities(); track city.slug) {
          <button
            vl-list-pick="city"
            [selected]="isSameCity(city.city, selected())"
            [name]="city.city"
            [count]="city.count > 0 ? artistCountLabel(city.count) : undefined"
            [km]="showKm() ? cityDistanceLabel(city.km) : undefined"
            (click)="pick.emit(city)"
          ></button>
        }
      </div>
    </vl-sheet>
  `,
  styles: `
    @layer vl-widget {
      .rows {
        display: flex;
        flex-direction: column;
        gap: 8px;
        margin-top: 14px;
      }
    }
  `,
})
export class CittaSheet {
  readonly cities = input<readonly DirectoryCity[]>([]);
  readonly selected = input<CityChoice | null>(null);
  readonly showKm = input(true, { transform: booleanAttribute });
  readonly lead = input('');

  readonly pick = output<DirectoryCity>();
  readonly closed = output();

  protected readonly isSameCity = isSameCity;
  protected readonly artistCountLabel = artistCountLabel;
  protected readonly cityDistanceLabel = cityDistanceLabel;
}
