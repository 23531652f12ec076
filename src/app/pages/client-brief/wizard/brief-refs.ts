import { Component, computed, inject, signal } from '@angular/core';
import { BRIEF_TEXT_MAX } from '../../../../../contract/limits.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { TileAdd } from '../../../ui/tile-add.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { BriefStore } from '../brief-store.ts';
import {
  ACCEPTED_IMAGE_TYPES,
  NOT_AN_IMAGE_TEXT,
  UPLOAD_FAILED_TEXT,
  isAcceptedImage,
} from '../../../domain/image-files.ts';
import { grownReferenceSlots, referenceGrid } from '../reference-grid.ts';

/** The place of a reference picture, or the one for the photo of the zone. */
type Slot = number | 'zone';

/** Pictures that show what the client has in mind, what the skin carries already, and notes. */
@Component({
  selector: 'vl-brief-refs',
  imports: [Button, Card, FieldLabel, ImagePicker, OptionList, OptionRow, TextArea, TileAdd, Tr],
  templateUrl: './brief-refs.html',
  styleUrl: './brief-refs.css',
})
export class BriefRefs {
  protected readonly store = inject(BriefStore);

  private readonly refCount = signal<number | null>(null);
  protected readonly busy = signal<Slot | null>(null);
  protected readonly error = signal('');
  protected readonly grid = computed(() => referenceGrid(this.refCount(), this.store.references()));

  protected readonly accept = ACCEPTED_IMAGE_TYPES;
  protected readonly maxText = BRIEF_TEXT_MAX;
  protected readonly questionId = uniqueId('question');
  protected readonly notesId = uniqueId('notes');

  protected addTile(): void {
    this.refCount.set(grownReferenceSlots(this.refCount(), this.store.references().length));
  }

  protected put(file: File, index: number): Promise<void> {
    return this.upload(file, index, async () => {
      const old = this.store.references().at(index);
      // A picture is given up only when its successor is safe, unless there is no room for both.
      const isFull = !this.store.canAddReference();
      if (old && isFull) await this.store.removeReference(old.id);
      const isAdded = await this.store.addReference(file);
      if (isAdded && old && !isFull) void this.store.removeReference(old.id);
      return isAdded;
    });
  }

  protected putZone(file: File): Promise<void> {
    return this.upload(file, 'zone', () => this.store.setZonePhoto(file));
  }

  protected remove(index: number): void {
    const picture = this.store.references().at(index);
    if (picture) void this.store.removeReference(picture.id);
  }

  protected removeZone(): void {
    const photo = this.store.zonePhoto();
    if (photo) void this.store.removeReference(photo.id);
  }

  protected allowDrop(event: DragEvent): void {
    if (!event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  }

  protected onDrop(event: DragEvent, slot: Slot): void {
    const file = event.dataTransfer?.files[0];
    if (!file) return;
    event.preventDefault();
    void (slot === 'zone' ? this.putZone(file) : this.put(file, slot));
  }

  protected writeNotes(event: Event): void {
    this.store.setNotes((event.target as HTMLTextAreaElement).value);
  }

  /** One picture at a time: a second one is ignored until the first has arrived. */
  private async upload(file: File, slot: Slot, send: () => Promise<boolean>): Promise<void> {
    if (!isAcceptedImage(file)) {
      this.error.set(translate(NOT_AN_IMAGE_TEXT));
      return;
    }
    if (this.busy() !== null) return;
    this.error.set('');
    this.busy.set(slot);
    try {
      if (!(await send())) this.error.set(translate(UPLOAD_FAILED_TEXT));
    } finally {
      this.busy.set(null);
    }
  }
}
