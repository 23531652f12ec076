import { TestBed } from '@angular/core/testing';
import { of } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { fakePhone } from '../testing/fake-phone.ts';
import { FileSaver } from './save-file.ts';

const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => undefined);
const file = {
  name: 'file.json',
  content: () => of({ blob: new Blob(['{}'], { type: 'application/json' }), name: 'dati.json' }),
  link: () => of({ url: 'https://vellora.example/api/me/export?key=k' }),
};

function start(isPhone: boolean) {
  const share = vi.fn(async (_: ShareData) => undefined);
  vi.stubGlobal('navigator', { share, canShare: () => true });
  Object.assign(URL, { createObjectURL: () => 'blob:file', revokeObjectURL: () => undefined });
  TestBed.configureTestingModule({ providers: isPhone ? fakePhone('ios').providers : [] });
  return { share, files: TestBed.inject(FileSaver) };
}

afterEach(() => {
  vi.unstubAllGlobals();
  click.mockClear();
});

it('opens a phone’s share sheet for a file, and returns null if the user closes it', async () => {
  const { share, files } = start(true);
  expect(await files.save(file)).toBe('dati.json');
  expect(share.mock.calls[0][0]).toMatchObject({ title: 'dati.json', files: [{ name: 'dati.json' }] });
  share.mockRejectedValue(new Error('closed'));
  expect(await files.save(file)).toBeNull();
  expect(click).not.toHaveBeenCalled();
});

it('downloads the file in a browser', async () => {
  const { share, files } = start(false);
  await files.save(file);
  expect(share).not.toHaveBeenCalled();
  expect((click.mock.contexts[0] as HTMLAnchorElement).download).toBe('dati.json');
});
