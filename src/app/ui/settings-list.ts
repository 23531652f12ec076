import { Component, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { ListGroup, ListRow } from './list-row.ts';
import { SectionTitle } from './section-title.ts';
import { uniqueId } from './unique-id.ts';

export interface SettingsLink {
  /** Unique within its section. */
  readonly id: string;
  readonly label: string;
  readonly value: string;
  readonly danger?: boolean;
  /** Path of the page that the row opens. Without a link, the list emits `open` instead. */
  readonly link?: string;
}

export interface SettingsSection {
  readonly id: string;
  readonly name: string;
  readonly rows: readonly SettingsLink[];
}

/** Overview of a settings area, with a row for each setting and its current value. */
@Component({
  selector: 'vl-settings-list',
  imports: [ListGroup, ListRow, RouterLink, SectionTitle],
  template: `
    @for (group of groups(); track group.id) {
      <section [attr.aria-labelledby]="prefix + '-' + group.id">
        <vl-section-title [headingId]="prefix + '-' + group.id">{{ group.name }}</vl-section-title>
        <vl-list-group>
          @for (row of group.rows; track row.id) {
            @if (row.link) {
              <a
                vl-list-row
                truncate
                [label]="row.label"
                [value]="row.value"
                [danger]="row.danger"
                [noBorder]="$last"
                [routerLink]="row.link"
              ></a>
            } @else {
              <button
                type="button"
                vl-list-row
                truncate
                [label]="row.label"
                [value]="row.value"
                [danger]="row.danger"
                [noBorder]="$last"
                (click)="open.emit(row.id)"
              ></button>
            }
          }
        </vl-list-group>
      </section>
    }
  `,
  styles: `
    @layer vl-widget {
      :host {
        container-type: inline-size;
        display: flex;
        flex-direction: column;
        gap: var(--vl-gap-section);
      }
      vl-section-title {
        margin-bottom: 12px;
      }
      /* On wide screens, the section titles have their own column. */
      @container (min-width: 600px) {
        section {
          display: grid;
          grid-template-columns: min(10rem, 33%) minmax(0, 1fr);
          gap: 24px;
        }
        vl-section-title {
          align-self: start;
          margin: 18px 0 0;
        }
      }
    }
  `,
})
export class SettingsList {
  readonly groups = input.required<readonly SettingsSection[]>();
  /** Emits the id of a pressed row that has no link. */
  readonly open = output<string>();

  protected readonly prefix = uniqueId('sett-list');
}
