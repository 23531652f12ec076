import { Component, computed, inject, input } from '@angular/core';
import { map, tap } from 'rxjs';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { ThreadsApi } from '../../../core/api/threads-api.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Tr } from '../../../ui/tr.ts';
import { type AttachOption, ConversationView } from '../../conversation/conversation-view.ts';
import { CLOSED_TEXT, Conversation, type ConversationSource } from '../../conversation/conversation.ts';
import { projectTitle } from '../../../domain/brief/project-texts.ts';
import { ProjectClaim } from '../project-claim.ts';
import { buildTimeline } from './client-timeline.ts';

const THREAD_QUICK_REPLIES: readonly string[] = [
  msg('Invia una reference'),
  msg('Chiedi nuove date'),
  msg('Domanda sul prezzo'),
];

const CLIENT_ATTACH_OPTIONS: readonly AttachOption[] = [
  { id: 'photo', label: msg('Foto') },
  { id: 'reference', label: msg('Reference') },
  { id: 'zone', label: msg('Foto della zona') },
];

/** The client's conversation with one artist about one project. */
@Component({
  selector: 'vl-page-client-thread',
  imports: [ConversationView, Tr],
  template: `
    <vl-conversation
      [conversation]="conversation"
      [entries]="entries()"
      [name]="artistName()"
      [project]="projectLine()"
      [projectPath]="'/app/progetti/' + token()"
      [closedText]="closedText()"
      [placeholder]="placeholder()"
      [quickReplies]="quickReplies"
      [attachOptions]="attachOptions"
      [backLabel]="'Torna al progetto' | tr"
      [writing]="isChange()"
    />
  `,
})
export class ThreadPage {
  /** The project's public token. */
  readonly token = input.required<string>();
  /** The artist's slug. */
  readonly artista = input.required<string>();
  /** Set if the client has just asked for a change to the proposal. */
  readonly modifica = input<string>();

  private readonly projects = inject(ProjectsApi);
  private readonly threads = inject(ThreadsApi);
  private readonly claim = inject(ProjectClaim);

  protected readonly conversation = new Conversation(() => this.source(this.token(), this.artista()));
  private readonly thread = this.conversation.thread;

  protected readonly artistName = computed(() => this.thread()?.artist?.displayName ?? '');
  protected readonly projectLine = computed(() => {
    const thread = this.thread();
    return thread ? projectTitle(thread.project) : '';
  });
  protected readonly closedText = computed(() => {
    if (!this.conversation.closed()) return null;
    return this.thread()?.readerGone
      ? translate('{name} ha chiuso il suo account: qui non legge più nessuno.', { name: this.artistName() })
      : translate(CLOSED_TEXT);
  });
  protected readonly isChange = computed(() => !!this.modifica());
  protected readonly placeholder = computed(() =>
    this.isChange() ? translate('Scrivi cosa vorresti cambiare…') : translate('Scrivi un messaggio…'),
  );
  protected readonly entries = computed(() =>
    this.conversation.entries((items, context) => buildTimeline(items, context, this.conversation.closed())),
  );

  protected readonly quickReplies = THREAD_QUICK_REPLIES;
  protected readonly attachOptions = CLIENT_ATTACH_OPTIONS;

  private source(token: string, artist: string): ConversationSource {
    return {
      place: { token, artist },
      thread: (query) => this.threads.clientThread(token, artist, query),
      sizeCm: () =>
        this.projects.draft(token).pipe(
          tap((project) => void this.claim.noteOpened(project)),
          map(({ sizeCm }) => sizeCm),
        ),
    };
  }
}
