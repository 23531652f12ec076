import { inject, Injectable } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { Project } from '../../../../contract/projects.ts';
import { ProjectsApi } from '../../core/api/projects-api.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { ResponseCache } from '../../core/server-state/response-cache.ts';
import { AuthService } from '../../core/session/auth.ts';
import { DeviceProjects } from './device-projects.ts';

/**
 * When a client signs in, their account takes over the projects that were created on this device without one.
 * The server accepts only drafts, and projects sent with the client's own email address: others may have
 * borrowed the phone to send theirs.
 */
@Injectable({ providedIn: 'root' })
export class ProjectClaim {
  private readonly auth = inject(AuthService);
  private readonly device = inject(DeviceProjects);
  private readonly projects = inject(ProjectsApi);
  private readonly cache = inject(ResponseCache);
  private readonly isBrowser = inject(PlatformService).isBrowser;

  /** User and projects of the last successful request, so that it isn't repeated. */
  private claimedKey: string | null = null;
  private running: { readonly key: string; readonly result: Promise<number> } | null = null;
  /** Tokens of sent projects that were opened here through a link. */
  private readonly opened = new Set<string>();

  constructor() {
    this.auth.events.subscribe((event) => {
      if (event === 'signed-out') this.claimedKey = null;
    });
  }

  /**
   * Remembers a sent project that was opened here, such as through the link in an email. It is added to the
   * account if it was sent with the same email address.
   */
  async noteOpened({ publicToken }: Pick<Project, 'publicToken'>): Promise<void> {
    this.opened.add(publicToken);
    await this.forAccount();
  }

  /** Returns how many projects were added. */
  async forAccount(): Promise<number> {
    if (!this.isBrowser) return 0;
    await this.device.init();
    const user = this.auth.user();
    if (!user) return 0;
    const tokens = [...new Set([...this.opened, ...this.device.tokens()])];
    const key = `${user.id}:${tokens.toSorted().join(',')}`;
    if (!tokens.length || key === this.claimedKey) return 0;
    if (this.running?.key !== key) this.running = { key, result: this.claim(key, tokens) };
    return this.running.result;
  }

  private async claim(key: string, tokens: readonly string[]): Promise<number> {
    try {
      const { claimed, tokens: own } = await firstValueFrom(this.projects.claimDrafts(tokens));
      this.claimedKey = key;
      if (claimed) this.cache.forget();
      const known = this.device.tokens();
      for (const token of own) if (!known.includes(token)) this.device.remember(token);
      this.device.own(...own);
      return claimed;
    } catch {
      // The next sign-in retries.
      return 0;
    } finally {
      if (this.running?.key === key) this.running = null;
    }
  }
}
