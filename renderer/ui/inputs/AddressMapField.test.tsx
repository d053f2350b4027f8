/*
 * Runs the address field in a real browser against a fake map library placed on `window.google`.
 * The tests open the picker, click through the fake, answer by hand the lookups it recorded, and
 * check what `onChange` receives. The fake is rebuilt before each test, and the global and the
 * script address are reset afterwards. Two tests remove the global first, to go through loading a
 * script and through typing instead.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applySettings } from '#core/config/settings';
import { seriousFindings } from '../testing/accessibility';
import { VeltoProvider } from '../theme/VeltoProvider';
import { AddressMapField } from './AddressMapField';
import type { FoundAddress, FoundPlace } from './mapService';

type Answer = (found: FoundAddress[] | null, status: string) => void;

/** Stands in for the online service: the test clicks on points and answers for them. */
class FakeService {
  /**
   * Does nothing until a map registers its listener, so a test has to wait for the map before it
   * clicks.
   */
  click = (_lat: number, _lng: number) => {};
  lookups: { lat: number; answer: Answer }[] = [];
  nearby: FoundPlace[] = [];
  labels: string[] = [];
  options: Record<string, unknown> = {};

  readonly library = (() => {
    // Inside the methods of the classes below, `this` is the map or the geocoder, so the fake is
    // reached through this name.
    const service = this;
    return {
      Map: class {
        constructor(_: HTMLElement, options: Record<string, unknown>) {
          service.options = options;
        }
        addListener(_: string, listener: (click: object) => void) {
          // The event name is ignored: whichever listener was added last gets the clicks. The
          // coordinates are functions, as in the real library.
          service.click = (lat, lng) => listener({ latLng: { lat: () => lat, lng: () => lng } });
        }
      },
      Marker: class {
        setMap() {}
      },
      InfoWindow: class {
        constructor({ content }: { content: Node }) {
          service.labels.push(content.textContent ?? '');
        }
        open() {}
        close() {}
      },
      Geocoder: class {
        geocode(question: { location: { lat: number } }, answer: Answer) {
          // Kept unanswered, so that a test decides when and in which order the answers arrive.
          service.lookups.push({ lat: question.location.lat, answer });
        }
      },
      places: {
        PlacesService: class {
          nearbySearch(_: object, answer: (found: FoundPlace[], status: string) => void) {
            // Answers within the call itself, unlike the geocoder; an empty list gives
            // ZERO_RESULTS.
            answer(service.nearby, service.nearby.length > 0 ? 'OK' : 'ZERO_RESULTS');
          }
        },
      },
    };
  })();
}

const town = (name: string): FoundAddress => ({
  formatted_address: `1 Main Road, ${name}, Freeland`,
  address_components: [
    { long_name: name, types: ['locality', 'political'] },
    { long_name: 'Freeland', types: ['country'] },
  ],
});

let service: FakeService;
const holder = window as { google?: unknown };
const use = page.getByRole('button', { name: 'Use this address' });

beforeEach(() => {
  service = new FakeService();
  holder.google = { maps: service.library };
});
afterEach(() => {
  holder.google = undefined;
  applySettings({ mapScriptUrl: '' });
});

/**
 * Returns the spy passed as `onChange`. The props are spread after it, so a test that passed its
 * own handler would leave this spy uncalled.
 */
async function openPicker(props: Partial<Parameters<typeof AddressMapField>[0]> = {}) {
  const onChange = vi.fn();
  await render(
    <VeltoProvider>
      <AddressMapField onChange={onChange} {...props} />
    </VeltoProvider>,
  );
  // The pattern is open at its end because the button's name goes on after the label with the
  // value or the placeholder.
  await page.getByRole('button', { name: /^Address/ }).click();
  return onChange;
}

describe('a point on the map', () => {
  test('becomes the address of the last click, whatever order the answers arrive in', async () => {
    const onChange = await openPicker();
    await vi.waitFor(() => expect(service.options).toMatchObject({ gestureHandling: 'greedy' }));
    service.click(1, 1);
    service.click(2, 2);
    // Both lookups are pending here. Point 2 is answered first, and the late answer for point 1
    // must not replace Lakeside.
    const [first, second] = service.lookups;
    second?.answer([town('Lakeside')], 'OK');
    first?.answer([town('Hilltop')], 'OK');
    await expect.element(page.getByText('1 Main Road, Lakeside, Freeland')).toBeVisible();
    expect(await seriousFindings()).toEqual([]);
    await use.click();
    expect(service.labels).toEqual(['Address', 'Address']);
    expect(onChange.mock.calls).toEqual([
      [
        {
          address: '1 Main Road, Lakeside, Freeland',
          village: 'Lakeside',
          latitude: 2,
          longitude: 2,
          country: 'Freeland',
          regionCode: null,
          districtCode: null,
        },
      ],
    ]);
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  });

  test('without an address is named after what lies beside it, or keeps only its place', async () => {
    const onChange = await openPicker({ initial: { lat: -9.4, lng: 147.1, label: 'Home' } });
    // The starting point is looked up without a click, so one lookup is waiting as soon as the map
    // is up.
    await vi.waitFor(() => expect(service.lookups).toHaveLength(1));
    expect(service.options).toMatchObject({ zoom: 15, center: { lat: -9.4, lng: 147.1 } });
    service.lookups[0]?.answer(null, 'ZERO_RESULTS');
    await expect.element(page.getByText('No address was found for this point.')).toBeVisible();

    service.nearby = [{ name: 'Old Market', vicinity: 'Harbour' }];
    service.click(3, 3);
    // An empty list with an error status is treated like no address at all: the nearby place gives
    // its name, "Old Market", and its vicinity, "Harbour".
    service.lookups[1]?.answer([], 'UNKNOWN_ERROR');
    await expect.element(page.getByText('Old Market, Harbour')).toBeVisible();
    await use.click();
    expect(onChange.mock.calls[0]?.[0]).toMatchObject({
      address: 'Old Market, Harbour',
      village: 'Old Market',
    });
    expect(service.labels[0]).toBe('Home');
  });
});

test('the script is brought in once, with the key', async () => {
  holder.google = undefined;
  (window as { fakeMaps?: unknown }).fakeMaps = service.library;
  // The script copies `fakeMaps` into `window.google`. Its closing `//` turns the query that is
  // appended to the address into a comment, which keeps the script valid.
  applySettings({
    mapScriptUrl: 'data:text/javascript,window.google={maps:window.fakeMaps}//',
    mapKey: 'k1',
  });
  await openPicker();
  await vi.waitFor(() => expect(service.options).toHaveProperty('zoom'));
  // Closing and reopening gives a second chance to add the script; the list below must still hold
  // one.
  await page.getByRole('button', { name: 'Cancel' }).click();
  await page.getByRole('button', { name: /^Address/ }).click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
  const scripts = [...document.querySelectorAll<HTMLScriptElement>('script[src^="data:"]')];
  expect(scripts.map(script => script.src.split('?')[1])).toEqual(['key=k1&libraries=places&v=weekly']);
  // The page is shared by the tests of this file, so the script elements are taken out again.
  for (const script of scripts) script.remove();
});

test('an address can be typed where there is no map, or where it fails', async () => {
  holder.google = undefined;
  // This script loads but defines no map. The field still shows its button, and the way to typing
  // has to come from the opened picker.
  applySettings({ mapScriptUrl: 'data:text/javascript,//' });
  const onChange = await openPicker({ value: 'Hill' });
  await page.getByRole('button', { name: 'Type the address instead' }).click();
  await page.getByRole('textbox', { name: 'Address' }).fill('Hilltop');
  // Typed text has no point on the map, so the latitude is null.
  expect(onChange).toHaveBeenLastCalledWith(expect.objectContaining({ address: 'Hilltop', latitude: null }));
});
