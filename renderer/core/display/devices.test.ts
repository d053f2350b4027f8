import { expect, test } from 'vitest';
import { deviceText, parseUserAgent } from './devices';

test.each([
  ['Windows NT 10.0; velto-ehr/3.4.1 Electron/39.0', 'Velto EHR v3.4.1', 'Windows 10/11', 'Desktop'],
  ['Mac OS X 10_15_7 Chrome/1 Edg/2.3', 'Microsoft Edge 2.3', 'macOS 10.15.7', 'Desktop'],
  ['Linux; Android 13 Mobile Safari/5', 'Safari', 'Android 13', 'Mobile'],
  ['', '--', '--', '--'],
])('%s', (agent, application, system, platform) => {
  expect(parseUserAgent(agent)).toEqual({ application, system, platform });
});

test.each([
  ['Front desk PC', 'Front desk PC'],
  ['', ''],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/142.0.0.0 Safari/537.36', 'Chrome 142 on Windows 10/11'],
])('%s is %s to people', (device, text) => {
  expect(deviceText(device)).toBe(text);
});
