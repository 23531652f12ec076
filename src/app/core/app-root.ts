import { Component, effect, inject, untracked } from '@angular/core';
import { Meta, Title } from '@angular/platform-browser';
import { translate } from '../domain/translate.ts';
import { AppFrame } from './frame/app-frame.ts';
import { LocaleService } from './language/locale.ts';
import { RouteMetaService } from './navigation/route-meta.ts';
import { AuthService } from './session/auth.ts';

@Component({
  selector: 'app-root',
  imports: [AppFrame],
  template: '<vl-app-frame [shell]="route.shell()" [header]="route.hasHeader()" [tabs]="route.hasTabs()" />',
})
export class AppRoot {
  protected readonly route = inject(RouteMetaService);
  private readonly auth = inject(AuthService);
  private readonly locale = inject(LocaleService);
  private readonly title = inject(Title);
  private readonly head = inject(Meta);

  constructor() {
    effect(() => {
      const user = this.auth.user();
      if (user) untracked(() => this.locale.adoptFromAccount(user.locale));
    });
    effect(() => this.titlePrivatePage());
  }

  /** Sets title and `noindex` for private pages. Public pages set their own metadata with `SeoService`. */
  private titlePrivatePage(): void {
    const { shell, screen, title, staff } = this.route.meta();
    if ((shell === 'pub' && !staff) || !screen) return;
    this.title.setTitle(title ? `${translate(title)} · Vellora` : 'Vellora');
    this.head.updateTag({ name: 'robots', content: 'noindex, nofollow' });
  }
}
