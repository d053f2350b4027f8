import { useState } from 'react';

/** Choices that belong to this device and not to the account. */
const DEVICE_FLAGS = {
  velto_lock_idle: true,
  velto_stay_signed_in: false,
};

type DeviceFlag = keyof typeof DEVICE_FLAGS;

export function readStoredFlag(key: string, usual: boolean): boolean {
  try {
    const stored = localStorage.getItem(key);
    return stored === null ? usual : stored === 'true';
  } catch {
    return usual;
  }
}

/** A switch that this device remembers; without storage it holds as long as it is shown. */
export function useDeviceFlag(key: DeviceFlag): [on: boolean, set: (on: boolean) => void] {
  const [on, setOn] = useState(() => readStoredFlag(key, DEVICE_FLAGS[key]));
  return [
    on,
    next => {
      setOn(next);
      try {
        localStorage.setItem(key, String(next));
      } catch {}
    },
  ];
}
