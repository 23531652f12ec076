import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { keepFocus } from './focus-restoration.ts';
import { ImagePicker } from './image-picker.ts';

it('the image picker keeps the focus when its image is removed', async () => {
  const fixture = TestBed.createComponent(ImagePicker);
  const host = fixture.nativeElement as HTMLElement;
  document.body.appendChild(document.createElement('main')).append(host);
  const stop = keepFocus(document);
  fixture.componentRef.setInput('value', '/img/rosa.webp');
  await fixture.whenStable();
  host.querySelector<HTMLElement>('.vl-off')?.focus();
  fixture.componentRef.setInput('value', null);
  await fixture.whenStable();
  expect(document.activeElement).toBe(host.querySelector('.choose.is-empty'));
  stop();
});

it('the image picker includes its caption in the labels of its buttons', async () => {
  const fixture = TestBed.createComponent(ImagePicker);
  fixture.componentRef.setInput('value', '/img/rosa.webp');
  fixture.componentRef.setInput('caption', 'Tua foto');
  await fixture.whenStable();
  const buttons = (fixture.nativeElement as HTMLElement).querySelectorAll('button');
  expect([...buttons].map(({ ariaLabel }) => ariaLabel)).toEqual([
    'Cambia foto, Tua foto',
    'Rimuovi, Tua foto',
  ]);
});

it('the image picker emits every selected file, even the same one again, and nothing on cancel', async () => {
  const fixture = TestBed.createComponent(ImagePicker);
  const picked: string[] = [];
  fixture.componentInstance.picked.subscribe((file) => picked.push(file.name));
  await fixture.whenStable();
  const chooser = (fixture.nativeElement as HTMLElement).querySelector('input') as HTMLInputElement;
  const emptied: string[] = [];
  Object.defineProperty(chooser, 'value', { set: (value: string) => emptied.push(value) });
  const choose = (...files: File[]) => {
    Object.defineProperty(chooser, 'files', { configurable: true, value: files });
    chooser.dispatchEvent(new Event('change'));
  };
  choose(new File([], 'rosa.webp'));
  choose(new File([], 'rosa.webp'));
  choose();
  expect(picked).toEqual(['rosa.webp', 'rosa.webp']);
  expect(emptied).toEqual(['', '', '']);
});
