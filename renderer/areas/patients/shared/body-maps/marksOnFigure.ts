import { type BodyShape, bodyFigureGeometry, normalisedPoint } from '../../services/bodyFigureGeometry';
import type { BodyMark } from '../../services/bodyMap';
import type { BodyFigureName } from '../../services/bodyRegions';

function boxOf({ ellipse, points = [] }: BodyShape) {
  if (ellipse) {
    const { cx, cy, rx, ry } = ellipse;
    return { left: cx - rx, top: cy - ry, width: 2 * rx, height: 2 * ry };
  }
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { left, top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

/**
 * The marks as another figure shows them, each at the same place of its region. A child's scar is marked on
 * the child's figure; when the map is continued years later, the adult's has that place elsewhere.
 */
export function marksOnFigure(
  marks: readonly BodyMark[],
  from: BodyFigureName,
  to: BodyFigureName,
): BodyMark[] {
  if (from === to) return [...marks];
  return marks.map(mark => {
    const [old, now] = [bodyFigureGeometry(from, mark.view), bodyFigureGeometry(to, mark.view)];
    const isOfMark = ({ regionId }: BodyShape) => regionId === mark.regionId;
    const [was, is] = [old.shapes.find(isOfMark), now.shapes.find(isOfMark)];
    if (!was || !is) return mark;
    const [before, after] = [boxOf(was), boxOf(is)];
    const x = after.left + ((mark.x * old.width - before.left) / before.width) * after.width;
    const y = after.top + ((mark.y * old.height - before.top) / before.height) * after.height;
    return { ...mark, ...normalisedPoint(now, { x, y }) };
  });
}
