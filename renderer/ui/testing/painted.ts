/** Ends once what stands in the document now has been painted. */
export async function painted(): Promise<void> {
  await new Promise(requestAnimationFrame);
  // A frame's own callbacks run before it is painted, this one after.
  await new Promise(resolve => setTimeout(resolve));
}
