/*
 * Fills in the trauma report in a real browser against a test server and checks what is stored,
 * refused or exported. Each test starts from a fresh session and a stubbed desktop bridge, opens
 * the form through the same helper, and then acts through roles and names as a user would. The
 * stored records, the callbacks and the request for a PDF are what the tests judge by.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge, SavePdfRequest } from '#app/src/shared/bridgeTypes';
import type { TestWorld } from '#servers/kit/testWorld';
import { startWork } from '#ui/testing/startWork';
import { seriousFindings } from '../../testing/accessibility';
import { VeltoProvider } from '../../theme/VeltoProvider';
import { TraumaReportForm } from './medicalDocumentForms';

let world: TestWorld;
let patient: { _id: string };
const savePDF = vi.fn(async (_: SavePdfRequest) => ({ success: true }));

// The world has to exist before a patient can be read from it, and the bridge has to be in place
// before a form is rendered that may save a PDF.
beforeEach(async () => {
  ({ world } = await startWork('doctor'));
  patient = (await world.records('ehr', 'patients'))[0]!;
  window.desktopBridge = { invoice: { savePDF } } as unknown as DesktopBridge;
});
afterEach(() => {
  window.desktopBridge = undefined;
});

const button = (name: string) => page.getByRole('button', { name, exact: true });

/**
 * Draws one horizontal stroke of 100 pixels. The pad is scrolled into view before it is measured,
 * because client coordinates shift with scrolling.
 */
async function sign() {
  const pad = page.getByRole('img', { name: 'Signature' }).element();
  pad.scrollIntoView();
  const { left, top } = pad.getBoundingClientRect();
  for (const [type, x] of [
    ['pointerdown', 20],
    ['pointermove', 120],
    ['pointerup', 120],
  ] as const) {
    // React listens at the root and not on the canvas, so an event that did not bubble would never
    // reach the pad's handlers.
    const point = { clientX: left + x, clientY: top + 40, pointerId: 1, bubbles: true };
    pad.dispatchEvent(new PointerEvent(type, point));
  }
}

async function open() {
  const [onSaved, onClose] = [vi.fn(), vi.fn()];
  await render(
    <VeltoProvider>
      <TraumaReportForm patient={patient} encounter={{ id: 'e1' }} onSaved={onSaved} onClose={onClose} />
    </VeltoProvider>,
  );
  // Gives each test an answer to look for later: in the saved summary and on the printed paper.
  await page.getByRole('textbox', { name: 'Mechanism' }).fill('Fell from a mango tree');
  return { onSaved, onClose };
}

test('a report is filled in and signed, and survives a server that refuses it', async () => {
  // The pointer of a test is none that a browser could capture.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {});
  const { onSaved, onClose } = await open();
  for (const [part, answer] of [
    ['Eye', '3 To speech'],
    ['Verbal', '4 Confused'],
    ['Motor', '6 Obeys'],
  ] as const) {
    await page.getByRole('combobox', { name: part }).click();
    await page.getByRole('option', { name: answer }).click();
  }
  // The total is worked out by the form and not typed: 3 + 4 + 6 = 13.
  await expect.element(page.getByRole('textbox', { name: 'Total' })).toHaveValue('13');
  await sign();
  // Clear appears once the form holds a picture, so this waits until the stroke has arrived there.
  await expect.element(button('Clear')).toBeVisible();

  await world.fail({ server: 'ehr', mode: 'status', status: 422, path: '/trauma-reports' });
  await button('Save report').click();
  await expect.element(page.getByRole('alert')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  // The second attempt uses the same open form with nothing typed again, which shows that the
  // refusal lost no answers and no signature.
  await world.heal();
  await button('Save report').click();
  await vi.waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  expect((await world.records('ehr', 'medical-reports'))[0]).toMatchObject({
    patientId: patient._id,
    encounterId: 'e1',
    kind: 'trauma',
    status: 'signed',
    summary: 'Fell from a mango tree',
    formData: { gcsTotal: '13' },
  });
});

test('a report is not saved without the day that somebody was still typing', async () => {
  const { onClose } = await open();
  const arrived = page.getByRole('textbox', { name: 'Time of arrival' });
  // A lone 12 is no complete moment, so the field keeps it as a refused entry instead of handing
  // it to the form.
  await arrived.fill('12');
  await button('Save report').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(/Enter/);
  expect(await world.records('ehr', 'medical-reports')).toEqual([]);
  expect(onClose).not.toHaveBeenCalled();
});

test('saving it as a PDF from the form keeps what its preview shows', async () => {
  await open();
  await button('Save as PDF').click();
  await vi.waitFor(() => expect(savePDF).toHaveBeenCalledOnce());
  expect(savePDF.mock.lastCall?.[0].defaultFilename).toMatch(/^Trauma_Report_\S+_\d{4}-\d{2}-\d{2}\.pdf$/);
  // The text is matched as text on the page, which a textbox's content is not, so finding it means
  // that the paper is on screen.
  await expect.element(page.getByText('Fell from a mango tree')).toBeVisible();
  expect(await seriousFindings()).toEqual([]);
});
