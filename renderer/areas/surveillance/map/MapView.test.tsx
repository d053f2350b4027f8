/*
 * Runs the map view in a real browser and checks it from outside, through the MapLibre instance
 * and the page. A spy on the prototype's addLayer counts the layers added and, through its call
 * contexts, hands over the map object that the component keeps to itself. The tests cover changing
 * the base map, drawing very many pins, and falling back to a drawing when no canvas context is to
 * be had. They share one square district, one overlay and one press mock.
 */
import { Map as GlMap } from 'maplibre-gl';
import { expect, onTestFinished, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { applySettings, settings } from '#core/config/settings';
import { AreaDrawing } from './AreaDrawing';
import type { BaseStyle } from './baseStyles';
import { MapView } from './MapView';
import { collection, type Overlay, underWater } from './overlay';
import type { MapPin } from './pins';

/**
 * The ring ends on the point it began with, as GeoJSON demands. Its code is what a press on the
 * drawn district must hand over.
 */
const square = {
  type: 'Feature' as const,
  properties: { code: 'MPL', name: 'Morobe' },
  geometry: {
    type: 'Polygon' as const,
    coordinates: [
      [
        [146, -7],
        [147, -7],
        [147, -6],
        [146, -6],
        [146, -7],
      ],
    ],
  },
};
/**
 * Only the colours carry the under-water setting. The borders lack it, which is why the two end up
 * on different sides of the water layer.
 */
const overlay: Overlay = {
  sources: { areas: { type: 'geojson', data: collection([square]) } },
  layers: [
    { id: 'colours', type: 'fill', source: 'areas', ...underWater },
    { id: 'borders', type: 'line', source: 'areas' },
  ],
};

/**
 * The fixed size matters: clicks and feature queries below use pixel 200, 150 as the middle of the
 * map, and the box matches the square.
 */
const drawn = (base: BaseStyle, shown = overlay, pins?: readonly MapPin[]) => (
  <div style={{ position: 'relative', width: 400, height: 300 }}>
    <MapView
      label="Morobe"
      base={base}
      overlay={shown}
      pins={pins}
      box={[146, -7, 147, -6]}
      instead={<AreaDrawing label="Drawing" areas={collection([square])} onArea={pressed} />}
    />
  </div>
);
/**
 * Receives presses on districts of the fallback drawing as well as on pins.
 */
const pressed = vi.fn();

test('what lies on the map stays there on another base map, below its water', async () => {
  // Settings are shared by the whole module, so the old values are kept and put back even if the
  // test fails.
  const { vectorMapUrl, vectorMapKey } = settings;
  applySettings({ vectorMapUrl: 'https://maps.example.org/styles', vectorMapKey: 'a key' });
  onTestFinished(() => {
    applySettings({ vectorMapUrl, vectorMapKey });
    vi.restoreAllMocks();
  });
  const dark = {
    version: 8,
    sources: { land: { type: 'geojson', data: collection() } },
    layers: [
      { id: 'admin-0', type: 'line', source: 'land' },
      { id: 'water', type: 'fill', source: 'land' },
    ],
  };
  // Builds a new response for each call, because a response body can be read only once.
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json(dark));
  const added = vi.spyOn(GlMap.prototype, 'addLayer');
  const screen = await render(drawn('Plain'));
  // Two calls are the two overlay layers. The sea layer appears in the order below without having
  // come through this spy.
  await expect.poll(() => added.mock.contexts.length).toBe(2);
  const map = added.mock.contexts[0] as GlMap;
  expect(map.getLayersOrder()).toEqual(['sea', 'colours', 'borders']);

  await screen.rerender(drawn('Dark'));
  // Water now lies between colours and borders, so the district's fill does not cover the sea
  // while its outline stays visible.
  await expect.poll(() => map.getLayersOrder()).toEqual(['admin-0', 'colours', 'water', 'borders']);
  expect(map.getLayoutProperty('admin-0', 'visibility')).toBe('none');
  // Wrapping in a Request gives one comparable address whether fetch was handed a string, a URL or
  // a request. The space in the key must arrive encoded as a plus.
  expect(String(new Request(fetched.mock.calls[0]![0]).url)).toBe(
    'https://maps.example.org/styles/dark-v11?access_token=a+key',
  );

  // A changed colour changes one layer, and none is made anew.
  const before = added.mock.contexts.length;
  // The count is taken after the base map has changed, so only calls caused by the new colour
  // could raise it.
  const [colours, borders] = overlay.layers;
  const red = { ...colours!, paint: { 'fill-color': '#FF0000' } } as typeof borders;
  await screen.rerender(drawn('Dark', { ...overlay, layers: [red!, borders!] }));
  await expect.poll(() => map.getPaintProperty('colours', 'fill-color')).toBe('#FF0000');
  expect(added.mock.contexts).toHaveLength(before);
});

test('thousands of facilities are drawn on the map and not laid over it', async () => {
  const added = vi.spyOn(GlMap.prototype, 'addLayer');
  onTestFinished(() => void vi.restoreAllMocks());
  // All pins share the centre of the square, so one click in the middle meets the whole pile.
  const pins = Array.from({ length: 2000 }, (_, at) => ({
    key: String(at),
    lng: 146.5,
    lat: -6.5,
    name: `Clinic ${at}`,
    color: '#3478F5',
    icon: 'clinic.svg',
    onPress: pressed,
  }));
  const screen = await render(drawn('Plain', overlay, pins));
  // The two overlay layers and a single one for all the pins.
  await expect.poll(() => added.mock.contexts.length).toBe(3);
  expect(document.querySelectorAll('.map-pin')).toHaveLength(0);
  const map = added.mock.contexts[0] as GlMap;
  const middle = () => map.queryRenderedFeatures([200, 150], { layers: ['dots'] }).length;
  // Rendered features can be queried only once the map has painted them, hence the polling before
  // the click.
  await expect.poll(middle).toBeGreaterThan(0);
  pressed.mockClear();
  await screen
    .getByRole('region', { name: 'Morobe' })
    .last()
    .click({ position: { x: 200, y: 150 } });
  // One click counts as one press, although 2000 pins lie under it.
  await expect.poll(() => pressed.mock.calls.length).toBe(1);

  // With few pins the view changes over to page elements, one for each pin, and the dots layer has
  // to go, or they would be shown twice.
  await screen.rerender(drawn('Plain', overlay, pins.slice(0, 3)));
  await expect.poll(() => document.querySelectorAll('.map-pin').length).toBe(3);
  expect(map.getLayer('dots')).toBeUndefined();
});

test('a computer that cannot draw maps shows the districts all the same', async () => {
  // With no context for any canvas, WebGL cannot start and the view has to show what it was given
  // instead.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  onTestFinished(() => void vi.restoreAllMocks());
  const screen = await render(drawn('Plain'));
  const drawing = screen.getByRole('img', { name: 'Drawing' });
  await expect.element(drawing).toBeVisible();
  // The click must bubble, since React listens at the root and not on the path itself.
  drawing
    .element()
    .querySelector('path[fill]')
    ?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(pressed).toHaveBeenCalledWith('MPL');
});
