import { Component, computed, inject, input } from '@angular/core';
import { BackNavigationService } from '../navigation/back-navigation.ts';
import { type NavEntry, navigationModel } from '../navigation/navigation-model.ts';
import { PlatformService } from '../device/platform.ts';
import { RouteMetaService } from '../navigation/route-meta.ts';
import { AuthService } from '../session/auth.ts';
import { Rail } from './rail.ts';
import { TabBar } from './tab-bar.ts';

/**
 * Navigation of a signed-in area, as a rail or a tab bar. Loaded lazily, to keep it out of the public site's
 * bundle.
 */
@Component({
  selector: 'vl-area-navigation',
  imports: [Rail, TabBar],
  template: `
    @if (kind() === 'rail') {
      <vl-rail [groups]="nav().groups" [bottom]="nav().bottom" [homeLink]="nav().home" />
    } @else {
      <vl-tab-bar [items]="nav().tabs" [android]="platform.isAndroid()" (selected)="selectTab($event)" />
    }
  `,
  styles: ':host { display: contents; }',
})
export class AreaNavigation {
  readonly kind = input.required<'rail' | 'tabs'>();

  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly meta = inject(RouteMetaService).meta;
  protected readonly platform = inject(PlatformService);

  protected readonly nav = computed(() => {
    const { shell, screen, tab, params } = this.meta();
    const studioId = shell === 'std' ? params['id'] : undefined;
    const permissions = studioId ? this.auth.membership(studioId)?.permissions : null;
    return navigationModel({ shell, screen, tab, studioId, permissions: permissions ?? null });
  });

  /** Clears the back history when the user taps the tab of the current page. */
  protected selectTab({ link }: NavEntry): void {
    if (link === this.meta().path) this.back.resetHistory();
  }
}
