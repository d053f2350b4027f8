import { useLayoutEffect, useRef } from 'react';
import { drawBarcode, labelLines, type Specimen } from './specimenLabel';
import './specimens.css';

/** A label as it comes out of the printer. */
export function SpecimenLabel(specimen: Specimen) {
  const bars = useRef<SVGSVGElement>(null);
  const { barcode } = specimen;
  useLayoutEffect(() => {
    if (bars.current) drawBarcode(bars.current, barcode);
  }, [barcode]);
  const { stat, name, whose, tests, at } = labelLines(specimen);
  return (
    <div className="lab-label" role="img" aria-label={`Label for ${name}, ${barcode || 'without a barcode'}`}>
      {stat && <b>{stat}</b>}
      <strong>{name}</strong>
      <span>{whose}</span>
      <svg ref={bars} aria-hidden />
      <big>{barcode || '—'}</big>
      <span>{tests}</span>
      <small>{at}</small>
    </div>
  );
}
