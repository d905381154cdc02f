/** Gives the files that are dropped on a place of the page, without the folders among them. */
export function followFileDrops(
  isWanted: (place: Node) => boolean,
  onFiles: (files: File[], place: Node) => void,
): () => void {
  const placeOf = ({ target }: DragEvent): Node => (target instanceof Node ? target : document);
  function hover(event: DragEvent): void {
    const { dataTransfer } = event;
    if (!dataTransfer?.types.includes('Files')) return;
    // Otherwise the browser would open the file in place of the page.
    event.preventDefault();
    dataTransfer.dropEffect = isWanted(placeOf(event)) ? 'copy' : 'none';
  }
  function drop(event: DragEvent): void {
    const { dataTransfer } = event;
    if (!dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    const files = [...dataTransfer.items].flatMap((item) => {
      const file = item.webkitGetAsEntry()?.isDirectory ? null : item.getAsFile();
      return file ?? [];
    });
    const place = placeOf(event);
    if (files.length > 0 && isWanted(place)) onFiles(files, place);
  }
  document.addEventListener('dragover', hover);
  document.addEventListener('drop', drop);
  return () => {
    document.removeEventListener('dragover', hover);
    document.removeEventListener('drop', drop);
  };
}

/** Under which the page itself can show and read the file. */
export const addressOfFile = (file: Blob): string => URL.createObjectURL(file);
