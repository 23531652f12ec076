import { Component, inject, input, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { STYLES } from '../../domain/catalog/styles.ts';
import { Chip } from '../../ui/chip.ts';
import { StiliSheet } from '../../ui/stili-sheet.ts';
import { Tr } from '../../ui/tr.ts';
import { DirectoryFilterStore } from '../directory/filter-store.ts';

/** Links to the artists of some styles, and a button for choosing from all styles. */
@Component({
  selector: 'vl-style-links',
  imports: [Chip, RouterLink, StiliSheet, Tr],
  template: `
    <ul>
      @for (style of styles(); track style.slug) {
        <li>
          <a vl-chip="static" [routerLink]="['/stile', style.slug]">{{ style.name }}</a>
        </li>
      }
      <li>
        <button type="button" vl-chip="lime" aria-haspopup="dialog" (click)="choosing.set(true)">
          {{ 'Tutti e {n}' | tr: { n: total } }} →
        </button>
      </li>
    </ul>
    @if (choosing()) {
      <vl-stili-sheet
        [selected]="directory().style"
        [(search)]="search"
        (pick)="openStyle($event)"
        (closed)="choosing.set(false)"
      />
    }
  `,
  styles: `
    ul {
      display: flex;
      flex-wrap: wrap;
      gap: 8px;
    }
  `,
})
export class StyleLinks {
  readonly styles = input.required<readonly { readonly slug: string; readonly name: string }[]>();

  private readonly router = inject(Router);
  protected readonly directory = inject(DirectoryFilterStore).filters;
  protected readonly total = STYLES.length;
  protected readonly choosing = signal(false);
  protected readonly search = signal('');

  protected openStyle(slug: string): void {
    this.choosing.set(false);
    void this.router.navigate(['/stile', slug]);
  }
}
