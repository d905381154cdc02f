const LINES_A_PAGE = 40;

/** The Chinese font isn't embedded, as in many real documents, so the viewer has to provide it. */
const FONTS = `<< /Latin << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>
/Chinese << /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UTF16-H
/DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light
/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>
/FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /ItalicAngle 0
/FontBBox [-25 -254 1000 880] /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>] >> >>`;

/** Draws a line of text. Latin letters and all other characters have different fonts. */
function drawLine(line: string): string {
  const runs = (line.match(/[ -~]+|[^ -~]+/g) ?? []).map((run) =>
    /^[ -~]/.test(run)
      ? `/Latin 14 Tf <${Buffer.from(run).toString('hex')}> Tj`
      : `/Chinese 14 Tf <${Buffer.from(run, 'utf16le').swap16().toString('hex')}> Tj`,
  );
  return `${runs.join(' ')} T*`;
}

/** A PDF with A4 pages that show these lines. */
export function textPdf(lines: readonly string[]): Buffer {
  // The second object is the list of pages, which is known only at the end.
  const objects = ['<< /Type /Catalog /Pages 2 0 R >>', '', FONTS];
  const pages: string[] = [];
  for (let first = 0; first === 0 || first < lines.length; first += LINES_A_PAGE) {
    const shown = lines.slice(first, first + LINES_A_PAGE);
    const text = `BT 18 TL 56 780 Td\n${shown.map(drawLine).join('\n')}\nET`;
    const content = objects.push(`<< /Length ${text.length} >>\nstream\n${text}\nendstream`);
    const page = objects.push(
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font 3 0 R >> /Contents ${content} 0 R >>`,
    );
    pages.push(`${page} 0 R`);
  }
  objects[1] = `<< /Type /Pages /Count ${pages.length} /Kids [${pages.join(' ')}] >>`;

  // The binary characters in the second line show other programs that the file is no text.
  let file = '%PDF-1.4\n%\0\xe2\xe3\xcf\xd3\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  for (const [index, object] of objects.entries()) {
    table += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + table + trailer, 'latin1');
}
