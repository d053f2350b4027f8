import { lookup } from 'node:dns/promises';
import { BlockList, isIP } from 'node:net';
import { networkInterfaces } from 'node:os';
import { buildSettings } from '../buildSettings';

const OWN = new BlockList();
OWN.addSubnet('0.0.0.0', 8, 'ipv4');
OWN.addSubnet('127.0.0.0', 8, 'ipv4');
OWN.addSubnet('169.254.0.0', 16, 'ipv4');
OWN.addAddress('::', 'ipv6');
OWN.addAddress('::1', 'ipv6');
OWN.addSubnet('fe80::', 10, 'ipv6');

function isOwn(address: string): boolean {
  const family = isIP(address) === 6 ? 'ipv6' : 'ipv4';
  const mine = Object.values(networkInterfaces()).flatMap(each => each ?? []);
  return OWN.check(address, family) || mine.some(each => each.address === address);
}

/** Every host that the settings speak of, as an address or by its name alone. */
function hostsIn(settings: unknown): string[] {
  if (typeof settings === 'string') return [URL.canParse(settings) ? new URL(settings).hostname : settings];
  if (typeof settings !== 'object' || settings === null) return [];
  return Object.values(settings).flatMap(hostsIn);
}

/**
 * Fails for this computer itself and what is only linked to it: what runs there trusts whoever asks from here, and a
 * page must not. Other hosts stay open: a storage's own domain is known only from the addresses that it signs.
 */
export async function needForeignAddress(url: string): Promise<void> {
  const host = new URL(url).hostname.replace(/^\[|\]$/g, '');
  if (hostsIn(buildSettings().pages).includes(host)) return;
  // The browser takes these names for this computer without asking anybody.
  if (/(^|\.)localhost\.?$/i.test(host)) throw new Error('address-not-allowed');
  // A name that cannot be found may be one that only the proxy knows.
  const found = isIP(host) ? [{ address: host }] : await lookup(host, { all: true }).catch(() => []);
  if (found.some(({ address }) => isOwn(address))) throw new Error('address-not-allowed');
}
