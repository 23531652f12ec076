/** A link that writes to this address, and to nobody whom the address itself might sneak in. */
export function mailtoLink(address: string): string {
  return `mailto:${encodeURIComponent(address).replaceAll('%40', '@')}`;
}
