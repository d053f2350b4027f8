import around from '../services/geo/around.json';
import { type BaseStyle, PLAIN } from './baseStyles';
import { collection, type Overlay, underWater } from './overlay';

/** How boundaries and letters look on a base map. */
const plain = {
  zero: '#FFFFFF',
  land: { 'fill-color': '#F1F5F9', 'fill-opacity': 1 },
  border: '#64748B',
  borderWidth: 0.7,
  hovered: { color: '#0F172A', width: 1.6 },
  selectedFill: { 'fill-color': '#FFFFFF', 'fill-opacity': 1 },
  selectedLine: { 'line-color': '#0F172A', 'line-width': 2.5 },
  outline: { 'line-color': '#64748B', 'line-width': 0.7 },
  text: '#0F172A',
  quietText: '#64748B',
  halo: 'rgba(255,255,255,.92)',
  // Drawn with the page's own letters, since the style names no address of any.
  letters: ['Inter Variable'],
};

const online: typeof plain = {
  zero: '#0F2340',
  land: { 'fill-color': '#4599F6', 'fill-opacity': 0.15 },
  border: '#FBBF24',
  borderWidth: 1,
  hovered: { color: '#FFD700', width: 2.5 },
  selectedFill: { 'fill-color': '#F97316', 'fill-opacity': 0.42 },
  selectedLine: { 'line-color': '#FBBF24', 'line-width': 2.5 },
  outline: { 'line-color': 'rgba(255,255,255,0.95)', 'line-width': 1.5 },
  text: '#FFFFFF',
  quietText: '#E2E8F0',
  halo: 'rgba(0,0,0,0.7)',
  letters: ['DIN Offc Pro Medium', 'Arial Unicode MS Bold'],
};

export type MapLook = typeof plain;
export const lookOf = (base: BaseStyle): MapLook => (base === PLAIN ? plain : online);

/** The land beside a country, where no base map draws it. */
export const neighbours = (base: BaseStyle, country: string | null): Overlay => ({
  sources: {
    around: {
      type: 'geojson',
      data: base === PLAIN && country !== 'WS' ? (around as never) : collection(),
    },
  },
  layers: [
    { id: 'around', type: 'fill', source: 'around', ...underWater, paint: { 'fill-color': '#D3DBE5' } },
  ],
});
