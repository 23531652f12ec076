/** Returns a `mailto:` link. Encodes the email address, so that it can't add other recipients. */
export function mailtoLink(address: string): string {
  return `mailto:${encodeURIComponent(address).replaceAll('%40', '@')}`;
}
