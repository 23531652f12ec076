import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { Reply } from '../../../../../contract/projects.ts';
import { AuthService } from '../../../core/session/auth.ts';
import type { LineupRow } from '../../../domain/artists/artist-rows.ts';
import { unreadBadgeText } from '../../../domain/artists/badges.ts';
import { formatDateTimeLong } from '../../../domain/dates/date-texts.ts';
import { flashRequestLine, type RequestedFlash } from '../../../domain/requests/flash-request-texts.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { formatMoney } from '../../../domain/money.ts';
import { lostPlaceLines, placeLine } from '../../../domain/place-line.ts';
import { translateQuestion } from '../../../domain/requests/request-answers.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { LineupRowWidget } from '../../../ui/lineup-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { AnswerBox } from './answer-box.ts';
import {
  depositRows,
  dueLines,
  lostDatesText,
  offeredSlots,
  paymentPage,
  proposalFigures,
  slotChipLabel,
} from '../../../domain/requests/proposal-texts.ts';
import { DepositNotPaidButton } from './deposit-not-paid-button.ts';
import { isHotReplyState, replyStateTone, replyStateWord } from './reply-states.ts';
import {
  WITHDRAWN_TEXT,
  askingLine,
  cancelledLine,
  changeLine,
  closedAccountLines,
  declineText,
  heldMoneyLines,
  passedLine,
  shownState,
  waitingLine,
} from '../reply-texts.ts';

/** An artist's reply, with what the client can do about it. */
@Component({
  selector: 'vl-reply-card',
  imports: [
    AnswerBox,
    Avatar,
    BadgeLabel,
    Button,
    Callout,
    Card,
    Chevron,
    Chip,
    ChipStrip,
    DepositNotPaidButton,
    LineupRowWidget,
    NgTemplateOutlet,
    RouterLink,
    SectionTitle,
    Tr,
  ],
  templateUrl: './reply-card.html',
  styleUrl: './reply-card.css',
})
export class ReplyCard {
  readonly reply = input.required<Reply>();
  /** The project's public token. */
  readonly token = input.required<string>();
  readonly suggestions = input<readonly LineupRow[]>([]);
  /** Query parameters with which other pages link back here. */
  readonly origin = input<Params>({});
  readonly flash = input<RequestedFlash | null>(null);

  readonly choose = output();
  readonly agenda = output();
  readonly answered = output<Reply>();
  readonly withdraw = output();
  readonly denied = output();

  protected readonly user = inject(AuthService).user;
  protected readonly state = computed(() => shownState(this.reply()));
  protected readonly word = computed(() => replyStateWord(this.state()));
  protected readonly tone = computed(() => replyStateTone(this.state()));
  protected readonly hot = computed(() => isHotReplyState(this.state()));
  protected readonly threadLink = computed(() => ['/app/progetti', this.token(), this.reply().artist.slug]);
  protected readonly passed = computed(() => {
    const { passedFrom, artist } = this.reply();
    return passedFrom && passedLine(passedFrom, artist);
  });
  protected readonly cancelled = computed(() => cancelledLine(this.reply()));
  protected readonly money = computed(() => heldMoneyLines(this.reply()));
  protected readonly unread = computed(() => unreadBadgeText(this.reply().unread));
  /** Whether to append a link to the conversation. In the other states, the card's content already has one. */
  protected readonly lacksThread = computed(() =>
    isOneOf(this.reply().state, 'WAITING', 'INFO_REQUESTED', 'DECLINED', 'WITHDRAWN', 'GONE'),
  );
  /** Whether the conversation is only open because the client may have paid a deposit. */
  protected readonly mayDeny = computed(() => {
    const { state, held } = this.reply();
    return isOneOf(state, 'DECLINED', 'WITHDRAWN') && held?.isPaid === false;
  });
  protected readonly waitText = computed(() => waitingLine(this.reply()));
  protected readonly flashLine = computed(() => {
    const flash = this.flash();
    return flash && flashRequestLine(flash);
  });
  protected readonly question = computed(() => translateQuestion(this.reply().infoRequest?.text ?? ''));
  protected readonly askText = computed(() => askingLine(this.reply().artist.displayName));
  protected readonly figures = computed(() => {
    const { proposal } = this.reply();
    const deposit = proposal?.deposit && formatMoney(proposal.deposit.amountCents);
    return proposal && { ...proposalFigures(proposal), deposit };
  });
  protected readonly chips = computed(() =>
    offeredSlots(this.reply().proposal?.slots).map((slot) => ({ ...slot, label: slotChipLabel(slot) })),
  );
  protected readonly lostDates = computed(() => {
    const { proposal, artist } = this.reply();
    return lostDatesText(proposal?.slots.length ?? 0, artist.displayName);
  });
  protected readonly change = computed(() => changeLine(this.reply()));
  protected readonly booked = computed(() => {
    const { appointment, proposal, artist } = this.reply();
    if (!appointment) return null;
    const { startsAt, place, deposit, isExtra } = appointment;
    return {
      date: formatDateTimeLong(startsAt),
      place: placeLine(place),
      lost: !place && this.state() === 'TO_CONFIRM' ? lostPlaceLines(artist.displayName) : [],
      money: isExtra ? [] : depositRows(proposal?.quoteCents ?? null, deposit),
      payLink: paymentPage(deposit),
      due: dueLines(deposit, artist.displayName),
    };
  });
  protected readonly gone = computed(() => closedAccountLines(this.reply()));
  protected readonly declined = computed(() => declineText(this.reply().decline));
  protected readonly withdrawnText = WITHDRAWN_TEXT;
}
