/*
 * Runs the scanner in a real browser through its three ways in: camera, file and handheld scanner.
 * The camera and file tests render a real card, draw it to a canvas and feed that picture back, so
 * drawing and reading are tested together. Each test starts from a patient of the signed-in
 * facility and ends by checking that the patient was handed to onOpen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { recordOf } from '#core/kit/answers';
import { sessionStore } from '#core/session/sessionStore';
import type { TestWorld } from '#servers/kit/testWorld';
import type { Patient } from '#servers/sample/patients';
import { startWork } from '#ui/testing/startWork';
import { VeltoProvider } from '#ui/theme/VeltoProvider';
import { patientService } from '../services/patientService';
import { cardPdf, drawCard } from './cardOutput';
import { HealthIdCard } from './HealthIdCard';
import { HealthIdScanner } from './HealthIdScanner';
import type { HealthIdCardData } from './healthIdRules';

let world: TestWorld;
let patient: Patient;
let card: HealthIdCardData;
const onOpen = vi.fn();

beforeEach(async () => {
  // The mock is shared by the whole module, so calls from an earlier test would otherwise count in
  // the next.
  onOpen.mockClear();
  ({ world } = await startWork('frontdesk'));
  const here = sessionStore.getFacilityId();
  // A patient of this facility gets 'Open profile' straight away, which `open` relies on; the last
  // test changes the facility to get the other button.
  patient = (await world.records<Patient>('ehr', 'patients')).find(each => each.facilityId === here)!;
  card = recordOf<HealthIdCardData>(await patientService.getHealthIdCard(patient._id!))!;
});
afterEach(() => {
  vi.restoreAllMocks();
});

const scanner = () =>
  render(
    <VeltoProvider>
      <HealthIdScanner onOpenPatient={onOpen} onClose={() => {}} />
    </VeltoProvider>,
  );

/** The card as it is printed, with its code drawn. */
async function printedCard(): Promise<HTMLCanvasElement> {
  const shown = await render(
    <VeltoProvider>
      <HealthIdCard card={card} />
    </VeltoProvider>,
  );
  // The code is made asynchronously. Drawing before it is there would give a card that cannot be
  // scanned.
  await expect.element(page.getByRole('img', { name: 'QR code of this card' })).toBeVisible();
  const drawn = await drawCard();
  // Taken off the page so that only the scanner is left on it for the test.
  await shown.unmount();
  return drawn;
}

/**
 * Clicks through from the result and checks the three fields passed on, with `mrn` arriving as
 * `veltoId`.
 */
const open = async () => {
  await page.getByRole('button', { name: 'Open profile' }).click();
  expect(onOpen).toHaveBeenCalledWith({ id: patient._id, name: patient.fullName, veltoId: patient.mrn });
};

test('a printed card held before the camera opens its patient, and the camera goes off', async () => {
  const drawn = await printedCard();
  // Serves as the camera: the card is painted on this canvas, and its stream is what getUserMedia
  // returns.
  const seen = Object.assign(document.createElement('canvas'), { width: 1200, height: 618 });
  const stream = seen.captureStream(30);
  // A canvas sends a picture only when something is drawn on it.
  const redraw = setInterval(() => seen.getContext('2d')?.drawImage(drawn, 0, 0, 1200, 618), 30);
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream);
  await scanner();
  await open();
  clearInterval(redraw);
  // The stream has a single track, and 'ended' shows that the scanner stopped it and did not
  // merely hide the picture.
  expect(stream.getTracks().map(track => track.readyState)).toEqual(['ended']);
});

test.each(['a picture', 'a PDF'])('%s of the card opens its patient', async kind => {
  const drawn = await printedCard();
  const file =
    kind === 'a PDF'
      ? new File([await cardPdf(drawn)], 'card.pdf', { type: 'application/pdf' })
      : await new Promise<File>(resolve =>
          drawn.toBlob(blob => resolve(new File([blob!], 'card.png', { type: 'image/png' }))),
        );
  await scanner();
  await page.getByText('Upload', { exact: true }).click();
  const input = document.querySelector<HTMLInputElement>('input[type="file"]')!;
  // A file without a code comes first, to show that its error does not stand in the way of the
  // right file after it.
  await userEvent.upload(input, new File(['x'], 'notes.txt', { type: 'text/plain' }));
  await expect.element(page.getByRole('alert')).toHaveTextContent('No QR code found in that file.');
  await userEvent.upload(input, file);
  await open();
});

test('a handheld scanner types the code; a card from elsewhere adds its patient here first', async () => {
  // Moves the patient to another facility, so that the scanner has to offer adding them here.
  await world.put('ehr', 'patients', [{ ...patient, currentFacilityIds: ['another'] }]);
  await scanner();
  await page.getByText('Handheld scanner', { exact: true }).click();
  // No field is clicked, because the handheld view focuses its own input when it appears.
  await userEvent.keyboard('velto:forged:0000{Enter}');
  // Waiting for the alert also waits for the first lookup to end; a code sent during it would be
  // dropped. The next code then replaces this one, as the field's text is selected after each
  // scan.
  await expect.element(page.getByRole('alert')).toHaveTextContent('This card is not known');
  await userEvent.keyboard(`${card.qrPayload}{Enter}`);
  await page.getByRole('button', { name: 'Add to this hospital & open' }).click();
  await vi.waitFor(() => expect(onOpen).toHaveBeenCalled());
  // Looks at the stored record as well, since the opened profile alone would not prove that the
  // patient was added.
  const stored = (await world.records<Patient>('ehr', 'patients')).find(each => each._id === patient._id);
  expect(stored?.currentFacilityIds).toContain(sessionStore.getFacilityId());
});
