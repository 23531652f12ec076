/**
 * Returns the QR code of a text as a data URL, black on white. The generator is loaded on the first call, to keep it
 * out of the initial bundle.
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
