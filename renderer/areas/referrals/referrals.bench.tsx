/*
 * Times two heavy referral screens, a large inbox and the preview of a long history, from first
 * render until the expected content is in the page. `before` starts a test world and fills it,
 * `run` draws the panel through timeOf, and `after` closes the world. The two measures share the
 * variables below, so one has to be closed before the other begins.
 */
import { type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Measure } from '#tools/lib/measures';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { ReferralInboxPanel } from './inbox/ReferralInboxPanel';
import type { HistoryScope } from './services/historyScope';
import { HistorySharingPanel } from './sharing/HistorySharingPanel';

/**
 * Assigned in `before`; `run` and `after` read them, so they cannot be called first.
 */
let world: TestWorld;
let facilityId: string;
let user: StoredSessionUser;

/**
 * Waiting for a frame hands control back to the browser, so that React and pending requests can
 * progress between two looks at the page.
 */
const frame = () => new Promise(requestAnimationFrame);
const end = () => world.close();

/** From the first drawing until it shows what is waited for. */
async function timeOf(content: ReactNode, isDrawn: (place: HTMLElement) => boolean): Promise<number> {
  const place = document.createElement('div');
  document.body.append(place);
  const root: Root = createRoot(place);
  // Started after the root exists and before rendering, so the time covers the data request as
  // well as the drawing.
  const start = performance.now();
  root.render(<VeltoProvider>{content}</VeltoProvider>);
  // The loop has no time limit of its own: isDrawn has to come true. The result is only as fine as
  // one frame, about 16 ms at 60 Hz.
  while (!isDrawn(place)) await frame();
  // Taken before unmounting, so clearing up is not counted.
  const taken = performance.now() - start;
  root.unmount();
  place.remove();
  return taken;
}

export const inbox: Measure = {
  name: 'an inbox of 2,000 referrals, asked for and drawn',
  limit: 150,
  async before() {
    ({ world, facilityId, user } = await startWork('doctor'));
    const [patient] = await world.records('ehr', 'patients');
    const sentAt = new Date().toISOString();
    // The numbers run from REF-5000 to REF-6999. The rows are addressed to the user's own facility
    // with status 'sent', which makes them incoming referrals.
    const rows = Array.from({ length: 2000 }, (_, index) => ({
      _id: `many ${index}`,
      referralNumber: `REF-${5000 + index}`,
      patientId: patient?._id,
      status: 'sent',
      priority: 'routine',
      referredFromFacility: 'elsewhere',
      referredToFacility: facilityId,
      reasonForReferral: 'Review',
      sentAt,
      createdAt: sentAt,
    }));
    await world.put('ehr', 'referrals', rows);
  },
  // Drawn means exactly 20 table rows, although 2,000 referrals are stored: the panel is expected
  // to show a part of them at a time.
  run: () =>
    timeOf(
      <ReferralInboxPanel box="inbox" user={user} />,
      place => place.querySelectorAll('tbody tr').length === 20,
    ),
  after: end,
};

/**
 * The panel takes its scope from outside, so this wrapper holds it and feeds back what the panel
 * reports.
 */
function Sharing({ patientId }: { patientId: string }) {
  const [scope, setScope] = useState<HistoryScope>();
  return (
    <HistorySharingPanel
      patientId={patientId}
      scope={scope}
      onScopeChange={setScope}
      onConsentChange={() => {}}
      isAdmin={false}
    />
  );
}

let patientId = '';

export const history: Measure = {
  name: 'a history of 500 entries previewed',
  limit: 1000,
  async before() {
    ({ world, facilityId, user } = await startWork('doctor'));
    const patients = await world.records('ehr', 'patients');
    patientId = patients[0]?._id ?? '';
    // 86,400,000 ms is 24 hours, so the results date from a day ago.
    const resultedAt = new Date(Date.now() - 86_400_000).toISOString();
    const results = Array.from({ length: 500 }, (_, index) => ({
      _id: `result ${index}`,
      patientId,
      facilityId,
      testName: 'Potassium',
      value: 4,
      unit: 'mmol/L',
      flag: 'normal',
      resultedAt,
    }));
    await world.put('ehr', 'lab-results', results);
  },
  // Accepts 500 to 599, since the patient may have lab results in the test world besides the 500
  // added here.
  run: () =>
    timeOf(<Sharing patientId={patientId} />, place => /Lab results 5\d\d/.test(place.textContent ?? '')),
  after: end,
};
