import { settings } from '#core/config/settings';

const LOOPBACK = /^(127\.0\.0\.1|localhost|\[::1\])$/;

/** Whether files are delivered from there; beside the delivery domain, the local servers' own storage. */
function deliversFiles(host: string): boolean {
  const { deliveryDomain, storageHosts } = settings;
  if (LOOPBACK.test(host)) return storageHosts.includes(host);
  return deliveryDomain !== '' && (host === deliveryDomain || host.endsWith(`.${deliveryDomain}`));
}

/**
 * The address that a picture may load, or nothing. Stored values come from people and servers: a picture from
 * any other host would tell it who is being looked at.
 */
export function toSafeImageSource(value: unknown, allowDelivery: boolean): string | undefined {
  if (typeof value !== 'string' || !value) return undefined;
  // Two slashes begin an address on another host.
  if (/^(data:|blob:|\.{0,2}\/(?![/\\]))/.test(value)) return value;
  if (!allowDelivery || !/^https?:\/\//.test(value) || !URL.canParse(value)) return undefined;
  const { hostname } = new URL(value);
  if (!deliversFiles(hostname)) return undefined;
  return LOOPBACK.test(hostname) ? value : value.replace('http://', 'https://');
}
