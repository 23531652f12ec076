import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';
import { fakePhone } from './native/fake-phone.ts';
import { FileSaver } from './save-file.ts';

const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => undefined);
const content = new Blob(['{}'], { type: 'application/json' });

function start(isPhone: boolean, takesFiles = true) {
  const share = vi.fn(async (_: ShareData) => undefined);
  vi.stubGlobal('navigator', { share, canShare: () => takesFiles });
  Object.assign(URL, { createObjectURL: () => 'blob:file', revokeObjectURL: () => undefined });
  TestBed.configureTestingModule({ providers: isPhone ? fakePhone('ios').providers : [] });
  return { share, files: TestBed.inject(FileSaver) };
}

afterEach(() => {
  vi.unstubAllGlobals();
  click.mockClear();
});

it('hands a file to the share sheet of a phone, and tells when that was closed', async () => {
  const { share, files } = start(true);
  await files.save(content, 'dati.json');
  expect(share.mock.calls[0][0]).toMatchObject({ title: 'dati.json', files: [{ name: 'dati.json' }] });
  share.mockRejectedValue(new Error('closed'));
  await expect(files.save(content, 'dati.json')).rejects.toThrow('closed');
  expect(click).not.toHaveBeenCalled();
});

it.each([
  ['a browser', false, true],
  ['a phone that shares no files', true, false],
])('lets %s download it', async (_, isPhone, takesFiles) => {
  const { share, files } = start(isPhone, takesFiles);
  await files.save(content, 'dati.json');
  expect(share).not.toHaveBeenCalled();
  expect((click.mock.contexts[0] as HTMLAnchorElement).download).toBe('dati.json');
});
