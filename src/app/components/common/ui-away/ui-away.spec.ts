/*
 * Drives the component with a faked position service and checks both the text and the reports: one
 * after the first render, one for the position change.
 */
import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { expect, it } from 'vitest';
import { geocodeService } from '../../../modules/common/geocode-service';
import { UiAway } from './ui-away';

it('reports every position and says how far it is, although there is no map', async () => {
    const geocode = {
        OnPositionChanged: new Subject<void>(),
        CurrentPosition: { latitude: 1, longitude: 1, accuracy: 20 },
        distance: 1250,
        // Reads the field at each call, so the test can move the device by changing `distance`
        // before it announces a position.
        DistanceTo: () => geocode.distance,
    };
    TestBed.overrideProvider(geocodeService, { useValue: geocode });
    const fixture = TestBed.createComponent(UiAway);
    const reports: unknown[] = [];
    fixture.componentInstance.onChange.subscribe(report => reports.push(report));
    fixture.componentRef.setInput('center', { latitude: 1, longitude: 1.01 });
    await fixture.whenStable();
    const text = () => fixture.nativeElement.querySelector('p').textContent;
    expect(text()).toContain('1.25 km');
    // Exactly 1000 is still written in metres; kilometres start above it.
    geocode.distance = 1000;
    geocode.OnPositionChanged.next();
    await fixture.whenStable();
    expect(text()).toContain('1000 metros');
    expect(reports).toEqual([
        { accuracy: 20, distance: 1250 },
        { accuracy: 20, distance: 1000 },
    ]);
});
