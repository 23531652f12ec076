import {
  DOCUMENT,
  DestroyRef,
  ErrorHandler,
  type Signal,
  computed,
  effect,
  inject,
  untracked,
} from '@angular/core';
import { MediaApi } from '../../core/api/media-api.ts';
import { PlatformService } from '../../core/platform.ts';
import { Reading } from '../../core/reading.ts';
import { Sending } from '../../core/sending.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import { Conversation, type ConversationSource, LOAD_FAILED_TEXT } from './conversation.ts';
import { MessageDrafts } from './message-drafts.ts';

export const THREAD_POLL_MS = 15_000;

/**
 * The conversation that a page shows, loaded and kept up to date: another one as soon as `source` gives
 * another. Called while the page is being created.
 */
export function openConversation(source: () => ConversationSource): Signal<Conversation> {
  const scroll = inject(ConversationScroll);
  const media = inject(MediaApi);
  const drafts = inject(MessageDrafts);
  const faults = inject(ErrorHandler);
  const older = new Sending();
  const conversation: Signal<Conversation> = computed(() => {
    const opened = source();
    const draft = drafts.of(opened.key).text;
    return new Conversation(opened, { draft, media, scroll, faults, reading, older });
  });
  const reading = new Reading(() => conversation().ask(), LOAD_FAILED_TEXT);
  effect((onCleanup) => {
    const opened = conversation();
    onCleanup(() => opened.leave());
    untracked(() => void opened.loadSize());
  });
  askWhileVisible(() => conversation().refresh());
  return conversation;
}

/** A page that nobody looks at asks for nothing. */
function askWhileVisible(ask: () => void): void {
  if (!inject(PlatformService).isBrowser) return;
  const document = inject(DOCUMENT);
  const window = document.defaultView;
  const askIfVisible = () => {
    if (document.visibilityState === 'visible') ask();
  };
  const timer = setInterval(askIfVisible, THREAD_POLL_MS);
  document.addEventListener('visibilitychange', askIfVisible);
  window?.addEventListener('focus', askIfVisible);
  inject(DestroyRef).onDestroy(() => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', askIfVisible);
    window?.removeEventListener('focus', askIfVisible);
  });
}
