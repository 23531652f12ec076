import { Component, booleanAttribute, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import { Avatar } from '../../../ui/avatar.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Tr } from '../../../ui/tr.ts';
import type { ProjectCard } from './project-cards.ts';

/** A project in the list: a draft, or a sent project with a row for each artist. */
@Component({
  selector: 'vl-project-card',
  imports: [Avatar, BadgeLabel, Button, RouterLink, Tr],
  templateUrl: './project-card.html',
  styleUrl: './project-card.css',
})
export class ProjectCardView {
  readonly card = input.required<ProjectCard>();
  readonly queryParams = input<Params | null>(null);
  /** Whether the project is being opened or copied. */
  readonly busy = input(false, { transform: booleanAttribute });

  readonly resume = output<ProjectCard>();
  readonly remove = output<ProjectCard>();
  readonly duplicate = output<ProjectCard>();
}
