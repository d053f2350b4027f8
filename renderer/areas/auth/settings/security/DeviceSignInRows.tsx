import { useDeviceFlag } from './deviceFlags';
import { SwitchRow } from './SettingRow';

/** What this computer does with whoever is signed in; `records` names what lies open on it. */
export function DeviceSignInRows({ records }: { records: string }) {
  const [locksIdle, setLocksIdle] = useDeviceFlag('velto_lock_idle');
  const [staysSignedIn, setStaysSignedIn] = useDeviceFlag('velto_stay_signed_in');
  return (
    <>
      <SwitchRow
        label="Lock screen when idle"
        detail={`Protects records left open on shared ${records}.`}
        // A switch that is on would else be trusted.
        yet="This choice is only kept so far: this computer does not lock by itself yet."
        name="Toggle lock when idle"
        on={locksIdle}
        onChange={setLocksIdle}
      />
      <SwitchRow
        label="Stay signed in on this device"
        detail="Keep me signed in between app restarts on this device."
        yet="This choice is only kept so far: whoever is signed in stays so until they log out."
        name="Toggle stay signed in"
        on={staysSignedIn}
        onChange={setStaysSignedIn}
      />
    </>
  );
}
