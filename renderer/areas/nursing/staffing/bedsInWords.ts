/** "MW-09 to MW-18": beds in a row, as a ward names them. */
export function bedsInWords(numbers: readonly string[]): string {
  const partsOf = (text: string) => /^(.*?)(\d+)$/.exec(text);
  // The text before the digits must match too: MW-40 and CW-41 do not follow each other.
  const follows = (a: string, b: string) => {
    const [one, other] = [partsOf(a), partsOf(b)];
    return Boolean(one && other && one[1] === other[1] && Number(one[2]) + 1 === Number(other[2]));
  };
  const runs: string[][] = [];
  // Numeric order puts MW-9 before MW-10; plain text order would tear such runs apart.
  for (const number of numbers.toSorted((a, b) => a.localeCompare(b, undefined, { numeric: true }))) {
    const run = runs.at(-1);
    if (run && follows(run.at(-1)!, number)) run.push(number);
    else runs.push([number]);
  }
  // Two in a row stay "MW-39, MW-40"; a range needs three.
  return runs.flatMap(run => (run.length > 2 ? `${run[0]} to ${run.at(-1)}` : run)).join(', ');
}
