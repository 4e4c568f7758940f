/*
 * Feeds distance reports into the dialog through the outputs of its own `UiAway` panel, with a
 * fixed position in place of the geocode service and a spy in place of the dialog element. What
 * counts is the order and the arguments of the `dismiss` calls.
 */
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { Subject } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { geocodeService } from '../../../modules/common/geocode-service';
import { UiAway } from '../ui-away/ui-away';
import { modalAway } from './modal-away';

it('closes by itself only when the guest is near, and otherwise when the guest gives up', () => {
    vi.stubGlobal('fetch', () => Promise.reject(new Error('no tables here')));
    const position = { granted: true, latitude: 0, longitude: 0, accuracy: 20 };
    const geocode = { CurrentPosition: position, DistanceTo: () => 900, OnPositionChanged: new Subject<void>() };
    TestBed.configureTestingModule({ providers: [{ provide: geocodeService, useValue: geocode }] });
    const dialog = TestBed.createComponent(modalAway);
    const dismiss = vi.fn();
    dialog.componentInstance.modal = { dismiss } as unknown as HTMLIonModalElement;
    dialog.componentInstance.center = { latitude: 40.4, longitude: -3.7 };
    dialog.detectChanges();

    const panel: UiAway = dialog.debugElement.query(By.directive(UiAway)).componentInstance;
    // The limit is 250 metres plus the accuracy, here 250 + 20 = 270, and the comparison is
    // strict: 270 keeps the dialog open, 269 closes it with true.
    panel.onChange.emit({ distance: 270, accuracy: 20 });
    expect(dismiss).not.toHaveBeenCalled();
    panel.onChange.emit({ distance: 269, accuracy: 20 });
    panel.onClose.emit();
    expect(dismiss.mock.calls).toEqual([[true], [false]]);
});
