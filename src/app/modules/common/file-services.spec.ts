import { Injector } from '@angular/core';
import { of, throwError } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { syncService } from '../sync-service';
import { downloadService } from './download-service';
import { httpService } from './http-service';
import { languageService } from './language-service';
import { uploadService, uploadSource } from './upload-service';

/**
 * Both tests share these mocks, so each answer is queued for one call, just before the call that
 * uses it.
 */
const request = vi.fn();
const post = vi.fn();
const injector = Injector.create({
    providers: [
        { provide: syncService, useValue: { DoRequest: request } },
        { provide: httpService, useValue: { post } },
        { provide: languageService, useValue: { tr: (key: string, args = []) => [key, ...args].join(' ') } },
        { provide: downloadService },
        { provide: uploadService },
    ],
});

it('fetches a file, or says why not', async () => {
    const download = injector.get(downloadService);
    // The four characters hold the bits 00000000 11111111 10000000, hence 0, 255 and 128; bytes
    // above 127 must survive decoding.
    request.mockResolvedValueOnce({ errorcode: 0, base64: 'AP+A' });
    expect([...(await download.file('upload/a&b.p12'))]).toEqual([0, 255, 128]);
    expect(request).toHaveBeenCalledWith('common/download.php', { url: 'upload/a&b.p12' }, null, false);
    request.mockResolvedValueOnce({ errorcode: 0, base64: '' });
    expect((await download.file('empty')).length).toBe(0);
    request.mockResolvedValueOnce({ errorcode: 3 });
    // The rejection is the plain text itself, not an Error around it.
    await expect(download.file('none')).rejects.toBe('@service_request_error_3');
    request.mockRejectedValueOnce({ status: 0 });
    await expect(download.file('offline')).rejects.toBe('@http_request_error 0');
});

it('sends files under their own names and takes no refusal for a success', async () => {
    const upload = injector.get(uploadService);
    const file = new File(['x'], 'menú.pdf');
    post.mockReturnValueOnce(of({ errorcode: 0, filename: 'f1' }));
    expect(await upload.post({ doc: file }, uploadSource.attach)).toBe('f1');
    const [url, form, , , serializer] = post.mock.lastCall as [string, FormData, null, string, string];
    expect(url).toMatch(/\/common\/upload\.php\?source=attach$/);
    expect([(form.get('doc') as File).name, serializer]).toEqual(['menú.pdf', 'multipart']);
    // The request itself succeeds here; the error code in its body alone must make the upload
    // reject.
    post.mockReturnValueOnce(of({ errorcode: 2 }));
    await expect(upload.post({ doc: file })).rejects.toBe('@service_request_error_2');
    expect(post.mock.lastCall?.[0]).toMatch(/upload\.php$/);
    post.mockReturnValueOnce(throwError(() => ({ status: 413 })));
    await expect(upload.post({ doc: file })).rejects.toBe('@http_request_error 413');
});
