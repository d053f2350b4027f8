interface Device {
  application: string;
  system: string;
  platform: string;
}

const SYSTEMS: readonly [RegExp, (match: RegExpExecArray) => string][] = [
  [/Windows NT 10/, () => 'Windows 10/11'],
  [/Windows NT 6\.3/, () => 'Windows 8.1'],
  [/Windows NT 6\.1/, () => 'Windows 7'],
  [/Windows/, () => 'Windows'],
  [/Mac OS X ([\d_]+)/, ([, version = '']) => `macOS ${version.replaceAll('_', '.')}`],
  [/Android ([\d.]+)/, ([, version]) => `Android ${version}`],
  [/iPhone|iPad/, () => 'iOS'],
  [/Linux x86_64/, () => 'Linux (64-bit)'],
  [/Linux/, () => 'Linux'],
];
const APPLICATIONS: readonly [RegExp, string][] = [
  [/velto-ehr\/([\d.]*)/, 'Velto EHR v'],
  [/Electron\/([\d.]*)/, 'Electron '],
  [/Edg\/([\d.]*)/, 'Microsoft Edge '],
  [/Firefox\/([\d.]*)/, 'Firefox '],
  [/Chrome\/([\d.]*)/, 'Chrome '],
  [/Safari\/()/, 'Safari'],
];

/** What a user agent tells of the device; it is written for servers, and says several names at once. */
export function parseUserAgent(agent: string): Device {
  if (!agent) return { application: '--', system: '--', platform: '--' };
  const first = <Found>(table: readonly [RegExp, Found][]) => {
    for (const [pattern, found] of table) {
      const match = pattern.exec(agent);
      if (match) return { match, found };
    }
    return undefined;
  };
  const system = first(SYSTEMS);
  const application = first(APPLICATIONS);
  return {
    system: system ? system.found(system.match) : 'Unknown OS',
    application: application ? application.found + (application.match[1] ?? '') : 'Unknown Browser',
    platform: /Mobile|Android|iPhone|iPad/.test(agent)
      ? 'Mobile'
      : /Tablet/.test(agent)
        ? 'Tablet'
        : 'Desktop',
  };
}

/** A device by its own name, else "Chrome 142 on Windows 10/11": nobody recognises theirs in a user agent. */
export function deviceText(device: string): string {
  if (!device.startsWith('Mozilla/')) return device;
  const { application, system } = parseUserAgent(device);
  return `${application.replace(/(\d+)(\.\d+)*$/, '$1')} on ${system}`;
}
