import { Component, input } from '@angular/core';

@Component({
  selector: 'button[vl-person-row], a[vl-person-row], div[vl-person-row]',
  template: `
    <ng-content select="[row-lead]" />
    <span class="text">
      <span class="heading">{{ name() }}</span>
      @if (sub()) {
        <span class="second">{{ sub() }}</span>
      }
      <ng-content />
    </span>
    <ng-content select="[row-trail]" />
  `,
  styleUrl: './row-card.css',
  host: { class: 'vl-lit v-person' },
})
export class PersonRowWidget {
  readonly name = input('');
  readonly sub = input<string | null>();
}
