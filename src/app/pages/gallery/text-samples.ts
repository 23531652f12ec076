import { Component } from '@angular/core';
import { Facts } from '../../ui/facts.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Sentence } from '../../ui/sentence.ts';
import { CLIENT_FIRST_NAME, OTHER_STUDIO, STUDIO } from './sample-names.ts';

/** Samples of section titles and text classes. */
@Component({
  selector: 'ui-text-samples',
  imports: [Facts, SectionTitle, Sentence],
  templateUrl: './text-samples.html',
  styleUrl: './gallery.css',
})
export class TextSamples {
  protected readonly sentence = 'Ti scrivo quando {studio} apre i books.';
  protected readonly studio = STUDIO;
  protected readonly otherStudio = OTHER_STUDIO;
  protected readonly firstName = CLIENT_FIRST_NAME;
}
