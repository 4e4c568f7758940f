/** The picture at an address as PNG in base64, or null when it cannot be had. */
export async function readPicture(url: string, limit = 10_000): Promise<string | null> {
    if (!globalThis.document) return null;
    const picture = new Image();
    picture.crossOrigin = 'anonymous';
    picture.src = url;
    let timer;
    const late = new Promise<never>((_, reject) => (timer = setTimeout(() => reject(new Error('too slow')), limit)));
    try {
        await Promise.race([picture.decode(), late]);
        const canvas = document.createElement('canvas');
        canvas.width = picture.naturalWidth;
        canvas.height = picture.naturalHeight;
        canvas.getContext('2d')!.drawImage(picture, 0, 0);
        return canvas.toDataURL('image/png').split(',')[1];
    } catch (error) {
        console.error(`[DATA] Could not read the picture '${url.slice(0, 100)}'`, error);
        return null;
    } finally {
        clearTimeout(timer);
    }
}

/** Hands a file to the user: as a download, or opened as a page. */
export function offerFile(bytes: Blob, filename: string, download: boolean, target: string | null): void {
    const href = URL.createObjectURL(bytes);
    console.log(`[DOWNLOAD] href: '${href}'`);
    const link = document.createElement('a');
    link.href = href;
    if (download) link.download = filename;
    else if (target) link.target = target;
    link.click();
    setTimeout(() => URL.revokeObjectURL(href), 60_000);
}
