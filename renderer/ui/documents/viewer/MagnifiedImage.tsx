/*
 * Shows an image and, while a magnification is given and the pointer is over it, a lens with the
 * enlarged part. Pointer moves store the position together with the picture's displayed size;
 * leaving clears both, which removes the lens.
 */
import { type PointerEvent, useState } from 'react';

/**
 * The lens is centred on the pointer. At (100, 50) with magnification 2 its corner is at (-10,
 * -60) and its background is shifted by (-90, 10), so the enlarged point (200, 100) falls on its
 * middle, (110, 110).
 */
const LENS = 220;

interface MagnifiedImageProps {
  src: string;
  name: string;
  /** How much the lens enlarges; without it there is no lens. */
  magnification?: number;
}

/** A picture with a lens that follows the pointer. */
export function MagnifiedImage({ src, name, magnification }: MagnifiedImageProps) {
  const [point, setPoint] = useState<{ x: number; y: number; width: number; height: number }>();

  const follow = (event: PointerEvent<HTMLElement>) => {
    const box = event.currentTarget.getBoundingClientRect();
    const [x, y] = [event.clientX - box.left, event.clientY - box.top];
    const inside = x >= 0 && y >= 0 && x <= box.width && y <= box.height;
    setPoint(inside ? { x, y, width: box.width, height: box.height } : undefined);
  };

  return (
    <div className="viewer-picture">
      <img
        src={src}
        alt={name}
        onPointerMove={magnification ? follow : undefined}
        onPointerLeave={() => setPoint(undefined)}
      />
      {magnification && point && (
        <div
          className="viewer-lens"
          style={{
            left: point.x - LENS / 2,
            top: point.y - LENS / 2,
            backgroundImage: `url("${src}")`,
            backgroundSize: `${point.width * magnification}px ${point.height * magnification}px`,
            backgroundPosition: `${LENS / 2 - point.x * magnification}px ${LENS / 2 - point.y * magnification}px`,
          }}
        />
      )}
    </div>
  );
}
