import { Component, computed, inject, signal } from '@angular/core';
import { BRIEF_TEXT_MAX } from '../../../../../contract/limits.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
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
  UPLOAD_FAILED_TEXT,
  imageRefusal,
} from '../../../domain/pictures/image-files.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { grownReferenceSlots, referenceGrid } from '../reference-grid.ts';

/** Index of a slot for reference images, or the slot for the photo of the zone. */
type Slot = number | 'zone';

/** Asks for reference images, an existing tattoo in the zone, and notes. */
@Component({
  selector: 'vl-brief-refs',
  imports: [Button, Card, FieldLabel, ImagePicker, OptionList, OptionRow, TextArea, TileAdd, Tr],
  templateUrl: './brief-refs.html',
  styleUrl: './brief-refs.css',
})
export class BriefRefs {
  protected readonly store = inject(BriefStore);

  private readonly refCount = signal<number | null>(null);
  /** Uploads one image at a time. Others are ignored until it has arrived. */
  protected readonly sending = new Mutation<Slot>();
  protected readonly grid = computed(() => referenceGrid(this.refCount(), this.store.references()));

  /**
   * Whether the notes should include the subject. Briefs for a single artist have a step for it, and wanted
   * posts and flash designs define it.
   */
  protected readonly asksSubject = computed(() => isOneOf(this.store.mode(), 'discovery', 'studio'));

  protected readonly accept = ACCEPTED_IMAGE_TYPES;
  protected readonly maxText = BRIEF_TEXT_MAX;
  protected readonly questionId = uniqueId('question');
  protected readonly notesId = uniqueId('notes');

  protected addTile(): void {
    this.refCount.set(grownReferenceSlots(this.refCount(), this.store.references().length));
  }

  protected put(file: File, index: number): void {
    this.upload(file, index, async () => {
      const old = this.store.references().at(index);
      // Remove the old image only after the new one has been added, unless there is no room for both.
      const isFull = !this.store.canAddReference();
      if (old && isFull) await this.store.removeReference(old.id);
      const isAdded = await this.store.addReference(file);
      if (isAdded && old && !isFull) void this.store.removeReference(old.id);
      return isAdded;
    });
  }

  protected putZone(file: File): void {
    this.upload(file, 'zone', () => this.store.setZonePhoto(file));
  }

  protected remove(index: number): void {
    const image = this.store.references().at(index);
    if (image) void this.store.removeReference(image.id);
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
    if (slot === 'zone') this.putZone(file);
    else this.put(file, slot);
  }

  private upload(file: File, slot: Slot, send: () => Promise<boolean>): void {
    const refusal = imageRefusal(file);
    if (refusal) {
      this.sending.setError(refusal);
      return;
    }
    if (this.sending.busy()) return;
    this.sending.send(send(), {
      what: slot,
      task: msg('caricare la foto'),
      fallback: UPLOAD_FAILED_TEXT,
      done: (hasArrived) => {
        if (!hasArrived) this.sending.setError(this.store.takeUploadProblem() ?? UPLOAD_FAILED_TEXT);
      },
    });
  }
}
