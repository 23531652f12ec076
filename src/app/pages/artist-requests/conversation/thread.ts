import { Component, computed, inject, input, signal } from '@angular/core';
import { map } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { ThreadsApi } from '../../../core/api/threads-api.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { PhotoViewerSheet } from '../../../ui/photo-viewer-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { type AttachOption, ConversationView } from '../../conversation/conversation-view.ts';
import { CLOSED_TEXT, Conversation, type ConversationSource } from '../../conversation/conversation.ts';
import type { OpenedAttachment } from '../../conversation/thread-message.ts';
import { artistClosedText, artistThreadHeader, buildArtistTimeline } from '../artist-conversation.ts';

const ARTIST_ATTACH_OPTIONS: readonly AttachOption[] = [
  { id: 'photo', label: msg('Foto') },
  { id: 'sketch', label: msg('Bozza del disegno') },
  { id: 'work', label: msg('Un lavoro simile') },
];

/** The artist's conversation with a client about one request. */
@Component({
  selector: 'vl-page-artist-thread',
  imports: [ConversationView, PhotoViewerSheet, Tr],
  template: `
    <vl-conversation
      [conversation]="conversation"
      [entries]="entries()"
      [name]="header().name"
      [project]="header().project"
      [projectPath]="'/artista/richieste/' + id()"
      [closedText]="closedText()"
      [placeholder]="'Scrivi un messaggio…' | tr"
      [attachOptions]="attachOptions"
      [backLabel]="'Torna alla richiesta' | tr"
      viewer
      (openAttachment)="viewer.set($event)"
    />
    @if (viewer(); as photos) {
      <vl-photo-viewer-sheet
        [urls]="photos.urls"
        [index]="photos.index"
        [title]="'Allegato' | tr"
        (indexChange)="setViewerIndex($event)"
        (closed)="viewer.set(null)"
      />
    }
  `,
})
export class ArtistThreadPage {
  /** Id of the request. */
  readonly id = input.required<string>();

  private readonly artist = inject(ArtistApi);
  private readonly threads = inject(ThreadsApi);

  protected readonly conversation = new Conversation(() => this.source(this.id()));
  private readonly thread = this.conversation.thread;

  protected readonly header = computed(() => {
    const thread = this.thread();
    return thread ? artistThreadHeader(thread) : { name: '', project: '' };
  });
  protected readonly closedText = computed(() => {
    const thread = this.thread();
    const isClosed = this.conversation.closed();
    return (thread && artistClosedText(thread)) ?? (isClosed ? translate(CLOSED_TEXT) : null);
  });
  protected readonly entries = computed(() => this.conversation.entries(buildArtistTimeline));

  protected readonly viewer = signal<OpenedAttachment | null>(null);
  protected readonly attachOptions = ARTIST_ATTACH_OPTIONS;

  protected setViewerIndex(index: number): void {
    this.viewer.update((viewer) => viewer && { ...viewer, index });
  }

  private source(id: string): ConversationSource {
    return {
      place: { request: id },
      thread: (query) => this.threads.artistThread(id, query),
      sizeCm: () => this.artist.request(id).pipe(map(({ sizeCm }) => sizeCm)),
    };
  }
}
