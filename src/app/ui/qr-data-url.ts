/**
 * The QR code of a text as a picture address, black on white. The generator is fetched on the first call and
 * stays out of the start-up code.
 */
export async function qrDataUrl(text: string, width = 512): Promise<string> {
  const { default: generator } = await import('qrcode');
  return generator.toDataURL(text, {
    width,
    margin: 1,
    errorCorrectionLevel: 'M',
    color: { dark: '#000000ff', light: '#ffffffff' },
  });
}
